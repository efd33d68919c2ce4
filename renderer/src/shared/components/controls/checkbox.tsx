import type { ComponentProps } from 'react';
import styles from './checkbox.module.css';

interface CheckboxProps extends Omit<ComponentProps<'input'>, 'type'> {
  /** Neither ticked nor empty: so is a part of what it stands for. */
  mixed?: boolean;
}

/** Its children are the label. */
export function Checkbox({ mixed = false, className = '', children, ...rest }: CheckboxProps) {
  return (
    <label className={`${styles.checkbox} ${className}`}>
      <input
        type="checkbox"
        ref={(box) => {
          if (box) box.indeterminate = mixed;
        }}
        {...rest}
        className={styles.box}
      />
      {children && <span>{children}</span>}
    </label>
  );
}
