import { ChevronRight } from 'lucide-react';
import styles from './status.module.css';

interface ProcessingStatusGroupRowProps {
  name: string;
  value: number;
  /** What it is made up of. */
  sub?: string;
  /** It does not count with the others. */
  muted?: boolean;
  /** Shows which files they are. */
  onClick?(): void;
}

export function ProcessingStatusGroupRow({
  name,
  value,
  sub,
  muted = false,
  onClick,
}: ProcessingStatusGroupRowProps) {
  const className = `${styles.figure} ${muted || value === 0 ? styles.dim : ''}`;
  const content = (
    <>
      <span className={styles.name}>
        {name}
        {sub && <small>{sub}</small>}
      </span>
      <span className={styles.value}>{value.toLocaleString()}</span>
    </>
  );
  return onClick ? (
    <button type="button" className={className} onClick={onClick}>
      {content}
      <ChevronRight size={12} aria-hidden="true" />
    </button>
  ) : (
    <div className={className}>{content}</div>
  );
}
