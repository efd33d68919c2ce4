import type { i18n } from 'i18next';
import { useTranslation } from 'react-i18next';
import { CompactSelect } from '#renderer/shared/components/controls/compact-select.tsx';
import { Segments } from '#renderer/shared/components/controls/segments.tsx';
import type { CitedPlace } from '#shared/service-api/conversations.ts';
import type { Span } from '#shared/service-api/evidence.ts';

/** The most buttons that fit above a document in a narrow pane. */
const MAX_SEGMENTS = 3;

interface PlaceChoiceProps {
  label: string;
  places: readonly CitedPlace[];
  /** In which lines they stand, if that is known. */
  lines?: readonly Span[];
  place: number;
  onChoose(place: number): void;
}

/** Leads to each of the places at which a cited passage stands. */
export function PlaceChoice({ label, places, lines, place, onChoose }: PlaceChoiceProps) {
  const { i18n } = useTranslation();
  const options = namePlaces(places, lines, i18n).map((name, i) => ({ value: `${i}`, label: name }));
  const choice = { options, value: `${place}`, onChange: (value: string) => onChoose(Number(value)) };
  if (places.length > MAX_SEGMENTS) return <CompactSelect ariaLabel={label} {...choice} />;
  return <Segments label={label} labelHidden {...choice} />;
}

/** By their lines, rows or pages, or by their order where these don't tell them apart. */
function namePlaces(places: readonly CitedPlace[], lines: readonly Span[] | undefined, { t }: i18n) {
  const names = places.map(({ cell_range: cells, page_number: page }, i) => {
    const span = lines?.[i];
    if (span) return t('chat:sourceReference.lines', rangeIn(span.first, span.last));
    if (cells) return t('chat:sourceReference.rows', rangeIn(cells.row_start, cells.row_end));
    return t('chat:sourceReference.pages', rangeIn(page, page));
  });
  if (new Set(names).size === names.length) return names;
  return places.map((_, i) => t('viewers:citationLocationOrdinal', { number: i + 1 }));
}

const rangeIn = (first: number, last: number) => ({
  ranges: rangeText(first, last),
  count: last - first + 1,
});

export function rangeText(first: number, last: number): string {
  return first === last ? String(first) : `${first}–${last}`;
}
