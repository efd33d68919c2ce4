import { useMemo } from 'react';
import { MarkdownRenderer } from '#renderer/features/markdown/markdown-renderer.tsx';
import { byteRangesToCodeUnitRanges, rangesWithin } from '#renderer/features/markdown/text-ranges.ts';
import type { TextExcerpt } from '#shared/service-api/evidence.ts';
import styles from './excerpt-view.module.css';

/** Lines with their numbers in the margin. */
export function ExcerptText({ format, text, text_ranges, first }: TextExcerpt) {
  if (format === 'markdown')
    return (
      <MarkdownRenderer
        text={text}
        allowHtml
        className={styles.markdown}
        sourceHighlightRanges={text_ranges}
        firstLine={first}
      />
    );
  return <PlainLines text={text} ranges={text_ranges} first={first} />;
}

interface PlainLinesProps {
  text: string;
  ranges: TextExcerpt['text_ranges'];
  first: number;
}

function PlainLines({ text, ranges, first }: PlainLinesProps) {
  const lines = useMemo(() => {
    const cited = byteRangesToCodeUnitRanges(text, ranges);
    let start = 0;
    return text
      .replace(/\n$/, '')
      .split('\n')
      .map((line) => {
        const [own] = rangesWithin(cited, start, line.length) ?? [];
        start += line.length + 1;
        if (!own) return [line, '', ''];
        const [from, to] = [Math.max(0, own.start), own.end];
        return [line.slice(0, from), line.slice(from, to), line.slice(to)];
      });
  }, [text, ranges]);
  return lines.map(([before, cited, after], i) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place in the text
    <p key={i} className={styles.line}>
      <span data-line={first + i} aria-hidden="true" />
      {before}
      {cited && <mark data-passage="">{cited}</mark>}
      {after}
    </p>
  ));
}
