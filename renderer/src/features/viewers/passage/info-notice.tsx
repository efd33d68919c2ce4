import { Info } from 'lucide-react';
import styles from './notice.module.css';

/** A line above a document. */
export function InfoNotice({ text }: { text: string }) {
  return (
    <p role="status" className={styles.notice}>
      <Info size={16} aria-hidden="true" />
      {text}
    </p>
  );
}
