import styles from './bookmark.module.css';

/** Hangs beside the passage that an answer cites, with the number that its reference has there. */
export function Bookmark({ number, className = '' }: { number: string; className?: string }) {
  return (
    <span className={`${styles.bookmark} ${className}`} data-ui="viewer.bookmark">
      {number}
    </span>
  );
}
