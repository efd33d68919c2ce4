import { readFileSync } from 'node:fs';
import { decodeText } from '#shared/service-api/decode-text.ts';
import type { TextExcerpt } from '#shared/service-api/evidence.ts';
import { excerptText } from '../processing/excerpts/excerpts.ts';
import type { Passage } from '../processing/types.ts';

export interface Section {
  passages: Passage[];
  /** Whether the document ends with it. */
  isLast: boolean;
}

export interface ReadSection extends Section {
  /** As it stands in the file, where that is a text. */
  lines?: TextExcerpt;
}

/** The id of the section that a citation's chunk stands in. */
export function sectionOf(chunkId: string): number {
  return Number.parseInt(chunkId, 10);
}

export function readLines(section: Section, path: string): ReadSection {
  const ranges = section.passages.flatMap(({ place }) => (place.kind === 'text_range' ? place.range : []));
  if (ranges.length === 0) return section;
  const lines = excerptText(decodeText(readFileSync(path)), ranges, 'plain', 0);
  return { ...section, ...(lines && { lines }) };
}
