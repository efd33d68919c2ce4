import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import styles from './empty-pane.module.css';

/** Shown in a pane without content. */
export function EmptyPane({ isLoading = false }: { isLoading?: boolean }) {
  return <div className={styles.pane}>{isLoading && <Pending />}</div>;
}
