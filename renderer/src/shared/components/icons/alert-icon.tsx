import type { IconProps } from './icon-props.ts';

export function AlertIcon({ size = 18, className }: IconProps) {
  return (
    <svg width={size} height={size} className={className} aria-hidden="true">
      <circle cx={size / 2} cy={size / 2} r={size / 2} fill="var(--color-danger)" />
      <g transform={`translate(3 3) scale(${(size - 6) / 12})`}>
        <path d="M6 2v4.5" stroke="#fff" strokeWidth="1.8" strokeLinecap="round" />
        <circle cx="6" cy="9.6" r="1.1" fill="#fff" />
      </g>
    </svg>
  );
}
