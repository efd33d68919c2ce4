import { Eye, EyeOff } from 'lucide-react';
import { type ComponentProps, type ReactNode, useId, useState } from 'react';
import styles from './text-field.module.css';

interface TextFieldProps extends ComponentProps<'input'> {
  label: string;
  /** The label is there for screen readers only. */
  labelHidden?: boolean;
  /** Stands under the field until an error takes its place. */
  hint?: ReactNode;
  error?: string | null;
  /** Keeps a line free for the error, so that nothing moves when one appears. */
  errorSpace?: boolean;
  /** A password that its user may look at. */
  revealable?: boolean;
}

export function TextField({
  label,
  labelHidden = false,
  hint,
  error,
  errorSpace = false,
  revealable = false,
  type = 'text',
  className = '',
  ...rest
}: TextFieldProps) {
  const id = useId();
  const noteId = useId();
  const [isRevealed, setIsRevealed] = useState(false);
  const note = error || hint;

  return (
    <div className={`${styles.field} ${className}`}>
      <label htmlFor={id} className={labelHidden ? 'visually-hidden' : styles.label}>
        {label}
      </label>
      <div className={styles.box}>
        <input
          id={id}
          spellCheck={false}
          {...rest}
          type={isRevealed ? 'text' : type}
          className={revealable ? `${styles.input} ${styles.revealable}` : styles.input}
          aria-invalid={error ? true : rest['aria-invalid']}
          aria-describedby={note ? noteId : undefined}
        />
        {revealable && (
          <button
            type="button"
            className={styles.reveal}
            // Not on the way from one field to the next.
            tabIndex={-1}
            disabled={rest.disabled}
            aria-label={label}
            aria-pressed={isRevealed}
            aria-controls={id}
            // The cursor stays in the field.
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => setIsRevealed(!isRevealed)}
          >
            {isRevealed ? <EyeOff size={16} /> : <Eye size={16} />}
          </button>
        )}
      </div>
      {note && (
        <p id={noteId} className={error ? styles.error : styles.hint} role={error ? 'alert' : undefined}>
          {note}
        </p>
      )}
      {!note && errorSpace && <div className={styles.error} />}
    </div>
  );
}
