/*
 * Collects the shared strings in file order, since cells name them by index; an empty one keeps
 * its place too.
 */
import { readXml } from './read-xml.ts';

/** The texts that cells refer to by their numbers. */
export function readStrings(stringsXml: Uint8Array): string[] {
  const strings: string[] = [];
  let string = '';
  let isText = false;
  let isPronunciation = false;
  readXml(stringsXml, {
    open(name) {
      if (name === 'si') string = '';
      // Pronunciation guides hold "t" elements of their own, which would otherwise be mixed into
      // the text.
      if (name === 'rPh') isPronunciation = true;
      isText = name === 't' && !isPronunciation;
    },
    text(text) {
      if (isText) string += text;
    },
    close(name) {
      isText = false;
      if (name === 'rPh') isPronunciation = false;
      if (name === 'si') strings.push(unescapeControls(string));
    },
  });
  return strings;
}

/** What XML cannot hold is written like "_x000D_". */
export function unescapeControls(text: string): string {
  if (!text.includes('_x')) return text;
  // "a_x000D_b" becomes "a", a carriage return and "b".
  return text.replace(/_x([\dA-F]{4})_/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)));
}
