import type { Region } from '#shared/service-api/conversations.ts';
import { Bookmark } from './bookmark.tsx';
import styles from './passage-marks.module.css';

/** The marks on a page or picture; they lie under its ink, which is drawn over them by multiplying. */
export function PassageMarks({ regions, title }: { regions: readonly Region[]; title?: string }) {
  return (
    <div className={styles.marks} title={title}>
      {regions.map(({ x, y, width, height }) => (
        <mark
          key={`${x} ${y}`}
          data-passage=""
          style={{ left: percent(x), top: percent(y), width: percent(width), height: percent(height) }}
        />
      ))}
    </div>
  );
}

/** Hangs in the margin at the height of the first mark. */
export function MarginBookmark({ regions, number }: { regions: readonly Region[]; number?: string }) {
  if (!number || regions.length === 0) return null;
  const start = Math.min(...regions.map(({ x }) => x));
  return (
    <span
      className={styles.place}
      // Closer to the edge where the margin is narrow, so that no word is covered.
      style={{ top: percent(topOf(regions)), left: `clamp(-8px, ${percent(start)} - 30px, 0px)` }}
    >
      <Bookmark number={number} />
    </span>
  );
}

export function topOf(regions: readonly Region[]): number {
  return regions.length > 0 ? Math.min(...regions.map(({ y }) => y)) : 0;
}

function percent(fraction: number): string {
  return `${fraction * 100}%`;
}
