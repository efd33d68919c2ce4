import type { FilePart } from '#shared/service-api/file-targets.ts';
import type { Block } from '../../../processing/markup-blocks.ts';
import { type Content, withTitle } from '../content.ts';
import { type FileFormat, formats } from '../formats.ts';
import { toTable } from '../table.ts';
import { findPart, isSameText, type NotFound } from './find-part.ts';
import { type Hindrance, type PartRevision, revisePart } from './revise-part.ts';

/**
 * Why a file stays as it is. `changed`: the part is different in the newest version. `unselected`: the change would
 * destroy a whole file.
 */
export type RevisionHindrance = Hindrance | NotFound | 'changed' | 'unselected';

export const isSheet = (format: FileFormat) => /^(xlsx|csv)$/.test(formats[format].kind);

/** Returns the content with the revised part. `seen` is the version in which the part was chosen, if there is a newer one. */
export function reviseContent(
  content: Content,
  format: FileFormat,
  { part, seen }: { part?: FilePart; seen?: Content },
  revision: PartRevision,
): Content | RevisionHindrance {
  if (!part && !isForWholeFile(revision, format)) return 'unselected';
  const find = (blocks: readonly Block[]) => findPart({ blocks, hasMarks: format !== 'md' }, part);
  const blocks = shownBlocks(content, format);
  const pieces = find(blocks);
  if (pieces === 'ambiguous') return pieces;
  const before = seen && part ? find(shownBlocks(seen, format)) : undefined;
  if (Array.isArray(before) && (pieces === 'missing' || !isSameText(before, pieces))) return 'changed';
  if (pieces === 'missing') return pieces;
  const isEntry = isSheet(format) && revision.kind === 'write';
  const wanted = isEntry ? { kind: 'replace' as const, to: revision.texts.join(' ') } : revision;
  const hindrance = revisePart(blocks, pieces, wanted, !part);
  if (hindrance) return hindrance;
  const [first] = blocks;
  const title = isTableFormat(format) ? content.title : first?.kind === 'heading' ? first.text : '';
  return { title, blocks };
}

function isForWholeFile(revision: PartRevision, format: FileFormat): boolean {
  if (revision.kind === 'replace') return revision.from !== undefined;
  return revision.kind === 'addRow' || (/^(shorten|write)$/.test(revision.kind) && !isSheet(format));
}

const isTableFormat = (format: FileFormat) => isSheet(format) || format === 'png';

/** The content as it can be seen in the file. */
function shownBlocks(content: Content, format: FileFormat): Block[] {
  if (isTableFormat(format)) return [{ kind: 'table', rows: toTable(content.blocks) }];
  return [...withTitle(content)];
}
