import { strFromU8, unzipSync, zipSync } from 'fflate';
import { UnreadableDocument } from './unreadable-document.ts';

const MAX_UNPACKED_BYTES = 100 * 1024 * 1024;

export type Archive = Readonly<Record<string, Uint8Array>>;

/** The files of a zip archive whose names match. One that would unpack to an outrageous size is refused. */
export function unpack(bytes: Uint8Array, names: RegExp): Archive {
  let total = 0;
  return unzipSync(bytes, {
    filter({ name, originalSize }) {
      if (!names.test(name)) return false;
      total += originalSize;
      if (total > MAX_UNPACKED_BYTES) throw new UnreadableDocument('DocumentTooLarge');
      return true;
    },
  });
}

/** The same archive, uncompressed: whoever reads it next finds no more in it than was allowed here. */
export function repackPlainly(bytes: Uint8Array): Uint8Array {
  return zipSync(unpack(bytes, /(^|[^/])$/), { level: 0 });
}

export function textIn(archive: Archive, name: string): string {
  const bytes = archive[name];
  if (!bytes) throw new Error(`${name} is missing`);
  return strFromU8(bytes);
}
