import { CircleAlert } from 'lucide-react';
import type { IconProps } from './icon-props.ts';

export function AlertIcon({ size = 18, className }: IconProps) {
  return (
    <CircleAlert size={size} className={className} color="var(--color-danger-text)" aria-hidden="true" />
  );
}
