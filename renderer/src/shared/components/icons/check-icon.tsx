import { CircleCheck } from 'lucide-react';
import type { IconProps } from './icon-props.ts';

export function CheckIcon({ size = 18, className }: IconProps) {
  return (
    <CircleCheck size={size} className={className} color="var(--color-success-text)" aria-hidden="true" />
  );
}
