import { randomBytes } from 'node:crypto';

/** More would fill the memory of a small model with one page. */
const MAX_LENGTH = 24_000;
/** People work on it with the model. */
export const MAX_CANVAS = 60_000;

/** The same until the service ends: models need not read again what begins as the last request did. */
const mark = `material-${randomBytes(4).toString('hex')}`;

/** Marks texts that others have written. They can't end their mark, which is taken out of them: others may have learned it. */
export class Material {
  readonly name = mark;

  of(source: string, text: string, most = MAX_LENGTH): string {
    const read = text.length > most ? `${text.slice(0, most)}\n(cut off here)` : text;
    const marked = `from=${JSON.stringify(source)}>\n${read}\n`.replaceAll(this.name, 'material');
    return `<${this.name} ${marked}</${this.name}>`;
  }
}
