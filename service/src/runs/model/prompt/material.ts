import { randomBytes } from 'node:crypto';

/** In letters. More would fill the memory of a small model with one page. */
const MAX_LENGTH = 24_000;
/** People work on it with the model. */
export const MAX_CANVAS = 60_000;

/** The tag around all that others have written. It stays the same, since models read again what changes in a prompt. */
export const MATERIAL = `material-${randomBytes(4).toString('hex')}`;

/** Marks what others have written. It can't end its mark, which is taken out of it: they may have learned it. */
export function asMaterial(source: string, text: string, maxLength = MAX_LENGTH): string {
  const read = text.length > maxLength ? `${text.slice(0, maxLength)}\n(cut off here)` : text;
  const marked = `from=${JSON.stringify(source)}>\n${read}\n`.replaceAll(MATERIAL, 'material');
  return `<${MATERIAL} ${marked}</${MATERIAL}>`;
}
