import type { ComponentProps } from 'react';
import styles from './checkbox.module.css';

/** Its children are the label. */
export function Checkbox({ className = '', children, ...rest }: Omit<ComponentProps<'input'>, 'type'>) {
  return (
    <label className={`${styles.checkbox} ${className}`}>
      <input type="checkbox" {...rest} className={styles.box} />
      <span>{children}</span>
    </label>
  );
}
