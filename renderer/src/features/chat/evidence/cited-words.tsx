import { useTranslation } from 'react-i18next';
import { MarkdownRenderer } from '#renderer/features/markdown/markdown-renderer.tsx';
import { byteRangesToCodeUnitRanges } from '#renderer/features/markdown/text-ranges.ts';
import type { Excerpt, TextExcerpt } from '#shared/service-api/evidence.ts';
import styles from './block-evidence.module.css';

/** What is cited, with the rest of its lines. */
export function CitedWords({ excerpt }: { excerpt: Excerpt }) {
  if (excerpt.kind === 'page') return <Marked lines={excerpt.statements.map(({ text }) => text)} />;
  if (excerpt.kind === 'rows') return <Rows rows={excerpt.rows} />;
  const { text, format, text_ranges: ranges } = excerpt;
  const lines = text.trim().split('\n');
  if (format === 'plain') return <blockquote>{markedText(excerpt)}</blockquote>;
  // A row alone is no table to the parser.
  if (lines.every((line) => line.trimStart().startsWith('|')))
    return <Rows rows={lines.map((line) => line.split('|').map((cell) => cell.trim()))} />;
  return (
    <blockquote>
      <MarkdownRenderer text={text} allowHtml className={styles.markdown} sourceHighlightRanges={ranges} />
    </blockquote>
  );
}

function Rows({ rows }: { rows: readonly (readonly string[])[] }) {
  const { t } = useTranslation('chat', { keyPrefix: 'blockEvidence' });
  return (
    <>
      <Marked lines={rows.map((cells) => cells.filter(Boolean).join(' · '))} />
      <p>{t('tableFragment')}</p>
    </>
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
