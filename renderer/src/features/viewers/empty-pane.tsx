import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import styles from './empty-pane.module.css';

/** Stands where nothing can be shown yet. */
export function EmptyPane({ isLoading = false }: { isLoading?: boolean }) {
  return <div className={styles.pane}>{isLoading && <Pending />}</div>;
}
