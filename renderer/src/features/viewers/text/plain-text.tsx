import { memo, useMemo } from 'react';
import type { TextRange } from '#shared/service-api/conversations.ts';
import styles from './plain-text.module.css';
import { renderTextWithHighlights } from './text-runs.ts';

const none: readonly TextRange[] = [];

interface PlainTextProps {
  text: string;
  /** What to mark. */
  ranges?: readonly TextRange[];
}

/** A text as it stands in its file, line by line. */
export const PlainText = memo(function PlainText({ text, ranges = none }: PlainTextProps) {
  const blocks = useMemo(() => renderTextWithHighlights(text, ranges), [text, ranges]);
  return blocks.map((runs, block) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a block is its place in the text
    <div key={block} className={styles.block}>
      {runs.map(({ text, isCited }, run) =>
        isCited ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: so is a run
          <mark key={run} data-passage="" className={styles.passage}>
            {text}
          </mark>
        ) : (
          text
        ),
      )}
    </div>
  ));
});
