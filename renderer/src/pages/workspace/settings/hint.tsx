import { Info } from 'lucide-react';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import styles from './hint.module.css';

/** A small sign that says more to those who point at it. */
export function Hint({ text }: { text: string }) {
  return (
    <Tooltip content={text} describes={false}>
      <button type="button" aria-label={text} className={styles.hint}>
        <Info size={14} aria-hidden="true" />
      </button>
    </Tooltip>
  );
}
