import { Info } from 'lucide-react';
import type { ComponentProps } from 'react';
import styles from './remark.module.css';

/** A small line under settings that says what to know about them. */
export function Remark({ children, ...rest }: ComponentProps<'p'>) {
  return (
    <p {...rest} className={styles.remark}>
      <Info size={14} aria-hidden="true" />
      <span>{children}</span>
    </p>
  );
}
