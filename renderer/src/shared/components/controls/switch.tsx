import type { ComponentProps } from 'react';
import styles from './switch.module.css';

interface SwitchProps extends Omit<ComponentProps<'input'>, 'type' | 'checked' | 'onChange'> {
  checked: boolean;
  onChange: (checked: boolean) => void;
}

/** Takes effect at once. Its name is a label beside it. */
export function Switch({ checked, onChange, className = '', ...rest }: SwitchProps) {
  return (
    <input
      {...rest}
      type="checkbox"
      role="switch"
      checked={checked}
      aria-checked={checked}
      className={`${styles.switch} ${className}`}
      onChange={(event) => onChange(event.target.checked)}
    />
  );
}
