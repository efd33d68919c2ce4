import styles from './states.module.css';

/** The placeholder for a conversation that is being loaded. It appears after a delay. */
export function MessageListSkeleton() {
  return (
    <div className={styles.skeleton} aria-busy="true">
      <div className={styles.question} />
      <div style={{ width: '100%' }} />
      <div style={{ width: 'calc(100% * 6 / 7)' }} />
      <div style={{ width: 'calc(100% * 10 / 11)' }} />
      <div style={{ width: 'calc(100% * 5 / 7)' }} />
    </div>
  );
}
