import { defaultUrlTransform } from 'react-markdown';

/** A place in a file of the folder. */
export interface FilePlace {
  path: string;
  /** Counts from 1. */
  line?: number;
}

const LINE = /(?::(\d+)(?::\d+|-\d+)?|#L(\d+)(?:C\d+)?(?:-L?\d+(?:C\d+)?)?)$/;
/** Of a web page, a mail and the like. A name such as "a.ts:12", or a drive, is none. */
const ADDRESS = /^(?!file:)[a-z][a-z\d+-]+:(?!\d+($|[:-]))/i;

/**
 * Agents name files in many ways: "src/a.ts", "a.ts:12", "/projects/shop/src/a.ts#L12", "file:///…". Undefined if this is
 * an address of another kind, or outside of the folder.
 */
export function fileOfLink(address: string, folder: string): FilePlace | undefined {
  if (address === '' || ADDRESS.test(address) || /^(#|\/\/|\\\\)/.test(address)) return undefined;
  const [, colon, hash] = LINE.exec(address) ?? [];
  const named = decoded(address.replace(LINE, '').replace(/[?#].*$/, '')).replace(/^file:(\/\/)?/i, '');
  // "file:///C:/a.ts" has a slash before the drive.
  const path = named.replace(/^\/(?=[a-z]:)/i, '').replaceAll('\\', '/');
  const root = `${folder.replaceAll('\\', '/').replace(/\/+$/, '')}/`;
  const isAbsolute = /^(\/|[a-z]:)/i.test(path);
  if (isAbsolute && !path.startsWith(root)) return undefined;
  const inside = isAbsolute ? path.slice(root.length) : path.replace(/^(\.\/)+/, '');
  if (inside === '') return undefined;
  const line = Number(colon ?? hash);
  return { path: inside, ...(line > 0 && { line }) };
}

/** For the links in what the agent writes: those to files become relative, so that they lead there. */
export function withFolderLinks(folder: string): (url: string, key: string) => string {
  return (url, key) => {
    const place = key === 'href' ? fileOfLink(url, folder) : undefined;
    if (!place) return defaultUrlTransform(url);
    return `./${encodeURI(place.path)}${place.line ? `#L${place.line}` : ''}`;
  };
}

function decoded(text: string): string {
  try {
    return decodeURI(text);
  } catch {
    return text;
  }
}
