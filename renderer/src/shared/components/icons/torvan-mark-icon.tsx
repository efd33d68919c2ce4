import type { IconProps } from './icon-props.ts';

/** The first letter of the product's name on its own, in a square. */
export function TorvanMarkIcon({ size = 24, className }: IconProps) {
  return (
    <svg width={size} height={size} viewBox="-2.5 0 24 24" className={className} aria-hidden="true">
      <TorvanMark />
    </svg>
  );
}

/** A line of text with a bookmark hanging from it. */
export function TorvanMark() {
  return (
    <>
      <rect x="0.5" y="1.7" width="18" height="4" rx="1" fill="currentColor" />
      <path
        d="M6.1 7.7h6.8v14c0 .7-.8 1-1.3.6L9.5 20.5l-2.1 1.8c-.5.4-1.3.1-1.3-.6z"
        fill="var(--color-accent-text)"
      />
    </>
  );
}
