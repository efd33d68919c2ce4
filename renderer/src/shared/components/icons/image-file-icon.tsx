import type { IconProps } from './icon-props.ts';

/** A picture in its frame. */
export function ImageFileIcon({ size = 16, className }: IconProps) {
  return (
    <svg width={size} height={size} viewBox="0 0 16 16" fill="none" className={className} aria-hidden="true">
      <rect x="1" y="2" width="14" height="12" rx="2" fill="currentColor" />
      <circle cx="5" cy="5.8" r="1.3" fill="var(--color-surface)" />
      <path d="m3 12 3.2-3.4L8 10.3l2.6-3.1L13 10.3V12Z" fill="var(--color-surface)" />
    </svg>
  );
}
