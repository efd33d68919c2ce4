import { useTranslation } from 'react-i18next';
import { MarkdownRenderer } from '#renderer/features/markdown/markdown-renderer.tsx';
import { byteRangesToCodeUnitRanges } from '#renderer/features/markdown/text-ranges.ts';
import type { Excerpt, TextExcerpt } from '#shared/service-api/evidence.ts';
import styles from './block-evidence.module.css';

/** What is cited, with the rest of its lines. */
export function CitedWords({ excerpt }: { excerpt: Excerpt }) {
  const { t } = useTranslation('chat', { keyPrefix: 'blockEvidence' });
  if (excerpt.kind === 'page') return <Marked lines={excerpt.statements.map(({ text }) => text)} />;
  if (excerpt.kind === 'rows')
    return (
      <>
        <Marked lines={excerpt.rows.map((cells) => cells.filter(Boolean).join(' · '))} />
        <p>{t('tableFragment')}</p>
      </>
    );
  const { text, format, text_ranges: ranges } = excerpt;
  if (format === 'plain') return <blockquote>{markedText(excerpt)}</blockquote>;
  return (
    <blockquote>
      <MarkdownRenderer text={text} allowHtml className={styles.markdown} sourceHighlightRanges={ranges} />
    </blockquote>
  );
}

function Marked({ lines }: { lines: readonly string[] }) {
  return (
    <blockquote>
      {lines.map((line, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place in the document
        <p key={i}>
          <mark>{line}</mark>
        </p>
      ))}
    </blockquote>
  );
}

function markedText({ text, text_ranges }: TextExcerpt) {
  let end = 0;
  const parts = byteRangesToCodeUnitRanges(text, text_ranges).map(({ start, end: next }) => {
    const before = text.slice(end, start);
    end = next;
    return [before, <mark key={start}>{text.slice(start, next)}</mark>];
  });
  return [...parts, text.slice(end)];
}
