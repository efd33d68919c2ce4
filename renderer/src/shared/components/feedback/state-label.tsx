import type { ComponentProps } from 'react';
import styles from './state-label.module.css';

interface StateLabelProps extends ComponentProps<'span'> {
  tone?: 'neutral' | 'good' | 'bad' | 'late' | 'busy';
}

/** A word or two on how something stands. */
export function StateLabel({ tone = 'neutral', className = '', ...rest }: StateLabelProps) {
  return <span {...rest} className={`${styles.label} ${styles[tone]} ${className}`} />;
}
