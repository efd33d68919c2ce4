/*
 * Draws a cited passage on its page in two layers, one for the marks and one for the bookmark, so
 * that each can be styled on its own. Both get the same regions, and the number goes to the
 * bookmark alone.
 */
import type { Region } from '#shared/service-api/conversations.ts';
import { MarginBookmark, PassageMarks } from '../../passage/passage-marks.tsx';
import { PageLayer } from '../page-layer.tsx';
import styles from './cited-passage.module.css';

interface CitedPassageProps {
  page: HTMLElement;
  /** Fractions of the page as it is shown. */
  regions: readonly Region[];
  number?: string;
}

export function CitedPassage({ page, regions, number }: CitedPassageProps) {
  return (
    <>
      <PageLayer page={page} className={styles.below}>
        <PassageMarks regions={regions} />
      </PageLayer>
      <PageLayer page={page} className={styles.above}>
        <MarginBookmark regions={regions} number={number} />
      </PageLayer>
    </>
  );
}
