import styles from './bookmark.module.css';

/** The bookmark beside a cited passage, with the number of its reference. */
export function Bookmark({ number, className = '' }: { number: string; className?: string }) {
  return (
    <span className={`${styles.bookmark} ${className}`} data-ui="viewer.bookmark">
      {number}
    </span>
  );
}
