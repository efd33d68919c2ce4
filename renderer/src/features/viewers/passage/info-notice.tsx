import { Info } from 'lucide-react';
import type { ReactNode } from 'react';
import styles from './notice.module.css';

interface InfoNoticeProps {
  text: string;
  /** A button or link. */
  children?: ReactNode;
}

/** A line above a document. */
export function InfoNotice({ text, children }: InfoNoticeProps) {
  return (
    <div className={styles.notice}>
      <p role="status">
        <Info size={16} aria-hidden="true" />
        {text}
      </p>
      {children}
    </div>
  );
}
