import { useTranslation } from 'react-i18next';
import { byteRangesToCodeUnitRanges } from '#renderer/features/markdown/text-ranges.ts';
import type { Excerpt, TextExcerpt } from '#shared/service-api/evidence.ts';

/** What is cited, with the rest of its lines. */
export function CitedWords({ excerpt }: { excerpt: Excerpt }) {
  const { t } = useTranslation('chat', { keyPrefix: 'blockEvidence' });
  if (excerpt.kind === 'text') return <blockquote>{markedText(excerpt)}</blockquote>;
  if (excerpt.kind === 'page')
    return (
      <blockquote>
        {excerpt.statements.map(({ text }, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a statement is its place on the page
          <p key={i}>
            <mark>{text}</mark>
          </p>
        ))}
      </blockquote>
    );
  return (
    <>
      <blockquote>
        {excerpt.rows.map((row, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a row is its place in the sheet
          <p key={i}>
            <mark>{row.filter(Boolean).join(' · ')}</mark>
          </p>
        ))}
      </blockquote>
      <p>{t('tableFragment')}</p>
    </>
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
