import type { IconProps } from './icon-props.ts';

export function CheckIcon({ size = 18, className }: IconProps) {
  return (
    <svg width={size} height={size} className={className} aria-hidden="true">
      <circle cx={size / 2} cy={size / 2} r={size / 2} fill="var(--color-success)" />
      <path
        d="m3.8 7.2 2.2 2.3 4.2-4.8"
        transform={`translate(2 2) scale(${(size - 4) / 14})`}
        fill="none"
        stroke="#fff"
        strokeWidth="1.7"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
