import { type ComponentProps, useId } from 'react';
import styles from './text-field.module.css';

interface TextAreaProps extends ComponentProps<'textarea'> {
  label: string;
}

/** A text field for several lines. */
export function TextArea({ label, className = '', ...rest }: TextAreaProps) {
  const id = useId();
  return (
    <div className={`${styles.field} ${className}`}>
      <label htmlFor={id} className={styles.label}>
        {label}
      </label>
      <textarea id={id} {...rest} className={`${styles.input} ${styles.area}`} />
    </div>
  );
}
