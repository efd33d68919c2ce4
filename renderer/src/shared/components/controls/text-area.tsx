import { type ComponentProps, useId } from 'react';
import styles from './text-field.module.css';

interface TextAreaProps extends ComponentProps<'textarea'> {
  label: string;
  /** The label is there for screen readers only. */
  labelHidden?: boolean;
}

/** A text field for several lines. */
export function TextArea({ label, labelHidden = false, className = '', ...rest }: TextAreaProps) {
  const id = useId();
  return (
    <div className={`${styles.field} ${className}`}>
      <label htmlFor={id} className={labelHidden ? 'visually-hidden' : styles.label}>
        {label}
      </label>
      <textarea id={id} {...rest} className={`${styles.input} ${styles.area}`} />
    </div>
  );
}
