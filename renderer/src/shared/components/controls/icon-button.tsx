import type { ComponentProps, ReactNode } from 'react';
import { Tooltip } from '../popover/tooltip.tsx';
import styles from './icon-button.module.css';

interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  /** The button's name, which also shows as its tooltip. */
  label: string;
  /** An icon of 16 px. */
  icon: ReactNode;
}

export function IconButton({ label, icon, className = '', ...rest }: IconButtonProps) {
  return (
    <Tooltip content={label} describes={false}>
      <button type="button" aria-label={label} {...rest} className={`${styles.button} ${className}`}>
        {icon}
      </button>
    </Tooltip>
  );
}
