import type { ComponentProps } from 'react';
import { Spinner } from '../icons/spinner.tsx';
import styles from './button.module.css';

export interface ButtonProps extends ComponentProps<'button'> {
  variant?: 'primary' | 'secondary' | 'ghost' | 'danger';
  size?: 'small' | 'regular';
  /** Fills the width of its surroundings. */
  wide?: boolean;
  /** Work goes on: a spinner stands before the text and the button cannot be pressed. */
  loading?: boolean;
}

export function Button({
  variant = 'secondary',
  size = 'regular',
  wide = false,
  loading = false,
  disabled = false,
  className = '',
  children,
  ...rest
}: ButtonProps) {
  const classes = [
    styles.button,
    styles[variant],
    size === 'small' && styles.small,
    wide && styles.wide,
    className,
  ];
  return (
    <button
      type="button"
      {...rest}
      className={classes.filter(Boolean).join(' ')}
      disabled={disabled || loading}
      aria-busy={loading || undefined}
    >
      {loading && <Spinner size={14} />}
      {children}
    </button>
  );
}
