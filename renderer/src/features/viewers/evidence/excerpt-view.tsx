import { Copy } from 'lucide-react';
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { copyStringWithFeedback } from '#renderer/shared/copy-string-with-feedback.ts';
import type { CitedPlace } from '#shared/service-api/conversations.ts';
import type { Excerpt } from '#shared/service-api/evidence.ts';
import { Bookmark } from '../passage/bookmark.tsx';
import { PlaceChoice, rangeText } from '../passage/place-choice.tsx';
import { useRevealedPassage } from '../text/use-revealed-passage.ts';
import { ExcerptRows } from './excerpt-rows.tsx';
import { ExcerptText } from './excerpt-text.tsx';
import styles from './excerpt-view.module.css';

interface ExcerptViewProps {
  excerpt: Excerpt;
  /** Where the passage stands at several places: all of them, and the one that is shown. */
  places?: readonly CitedPlace[];
  place: number;
  onPlace(place: number): void;
  /** The number on the bookmark. */
  number: string;
  /** Each new one leads to the passage. */
  click: string;
  /** Whether more is being loaded. */
  isLoading: boolean;
  /** Undefined if there is no more. */
  onMore?(): void;
}

/** The cited words or rows among those around them. */
export function ExcerptView({
  excerpt,
  places = [],
  place,
  onPlace,
  number,
  click,
  isLoading,
  onMore,
}: ExcerptViewProps) {
  const { t } = useTranslation('viewers', { keyPrefix: 'evidencePanel' });
  const scrollerRef = useRef<HTMLDivElement>(null);
  useRevealedPassage(scrollerRef, true, [click, excerpt.cited.first]);
  const isWhole = countShown(excerpt) >= excerpt.total;
  return (
    <div ref={scrollerRef} className={styles.scroller}>
      <div className={excerpt.kind === 'rows' ? styles.rows : styles.text}>
        <header className={styles.header}>
          {places.length > 1 ? (
            <PlaceChoice
              label={t('sections')}
              places={places}
              lines={excerpt.kind === 'text' ? excerpt.places : undefined}
              place={place}
              onChoose={onPlace}
            />
          ) : (
            <Summary {...excerpt} />
          )}
          <IconButton
            label={t('copy')}
            icon={<Copy size={14} aria-hidden="true" />}
            onClick={() => void copyStringWithFeedback(plainTextOf(excerpt))}
          />
        </header>
        {excerpt.kind === 'text' && <ExcerptText {...excerpt} />}
        {excerpt.kind === 'rows' && <ExcerptRows {...excerpt} />}
        {excerpt.kind === 'page' &&
          excerpt.statements.map(({ text, is_heading }, i) => {
            const isCited =
              excerpt.first + i >= excerpt.cited.first && excerpt.first + i <= excerpt.cited.last;
            const Block = is_heading ? 'h2' : 'p';
            return (
              // biome-ignore lint/suspicious/noArrayIndexKey: a statement is its place on the page
              <Block key={i}>{isCited ? <mark data-passage="">{text}</mark> : text}</Block>
            );
          })}
        <Bookmark number={number} className={styles.bookmark} />
        {!isWhole && onMore && (
          <Button variant="ghost" size="small" className={styles.more} loading={isLoading} onClick={onMore}>
            {t('more')}
          </Button>
        )}
      </div>
    </div>
  );
}

function Summary(excerpt: Excerpt) {
  const { t } = useTranslation('viewers', { keyPrefix: 'evidencePanel' });
  const { t: tc } = useTranslation('chat');
  if (excerpt.kind === 'page') return tc('blockEvidence.extracted');
  const { first, total, cited } = excerpt;
  const count = countShown(excerpt);
  const isWhole = count >= total;
  const range = rangeText(first, first + count - 1);
  const citedPart = { range: rangeText(cited.first, cited.last), count: cited.last - cited.first + 1 };
  return excerpt.kind === 'text'
    ? `${isWhole ? t('linesAll', { count: total }) : t('linesShown', { range, total })} · ${t('citedLines', citedPart)}`
    : `${isWhole ? t('rowsAll', { count: total }) : t('rowsShown', { range, total })} · ${t('citedRows', citedPart)}`;
}

function countShown(excerpt: Excerpt): number {
  if (excerpt.kind === 'rows') return excerpt.rows.length;
  if (excerpt.kind === 'page') return excerpt.statements.length;
  return excerpt.text.replace(/\n$/, '').split('\n').length;
}

function plainTextOf(excerpt: Excerpt): string {
  if (excerpt.kind === 'rows') return excerpt.rows.map((row) => row.join('\t')).join('\n');
  if (excerpt.kind === 'page') return excerpt.statements.map(({ text }) => text).join('\n');
  return excerpt.text;
}
