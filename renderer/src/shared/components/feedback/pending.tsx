import { Spinner } from '../icons/spinner.tsx';
import styles from './pending.module.css';

/** Stands where content is on its way, and shows itself only when that takes a while. */
export function Pending({ label }: { label?: string }) {
  return (
    <span className={styles.pending} role={label && 'status'}>
      <Spinner size={20} />
      {label}
    </span>
  );
}
