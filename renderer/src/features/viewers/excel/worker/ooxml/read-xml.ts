export type XmlAttributes = Partial<Record<string, string>>;

/** Names come without the prefix of their namespace, which writers choose as they like. */
export interface XmlHandler {
  open(name: string, attributes: XmlAttributes): void;
  text?(text: string): void;
  close(name: string): void;
}

export interface XmlElement {
  name: string;
  attributes: XmlAttributes;
  children: XmlElement[];
}

const PIECE = 1 << 20;
const CDATA = '<![CDATA[';
const NAMED: Partial<Record<string, string>> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" };
const LAST_CHARACTER = 0x10ffff;
const SPACE = 0x20;
const EXCLAMATION = 0x21;
const SLASH = 0x2f;
const EQUALS = 0x3d;
const GREATER = 0x3e;
const QUESTION = 0x3f;

/**
 * Parses an XML file in pieces, since a large sheet as one string would take more than twice its size. Invalid
 * parts are skipped.
 */
export function readXml(bytes: Uint8Array, handler: XmlHandler): void {
  const decoder = new TextDecoder();
  let rest = '';
  let start = 0;
  while (start < bytes.length) {
    // An unfinished rest is parsed again with the next piece, which therefore is at least as long.
    const end = start + Math.max(PIECE, rest.length);
    const piece = rest + decoder.decode(bytes.subarray(start, end), { stream: true });
    rest = piece.slice(readPiece(piece, handler));
    start = end;
  }
}

/** Returns where the first text or tag begins that has no end yet. */
function readPiece(xml: string, handler: XmlHandler): number {
  let at = 0;
  for (;;) {
    const start = xml.indexOf('<', at);
    if (start < 0) return at;
    if (start > at) handler.text?.(decodeEntities(xml.slice(at, start)));
    const end = readMarkup(xml, start, handler);
    if (end === undefined) return start;
    at = end;
  }
}

/** Returns where it ends, or nothing if that is still to come. */
function readMarkup(xml: string, start: number, handler: XmlHandler): number | undefined {
  switch (xml.charCodeAt(start + 1)) {
    case SLASH: {
      const end = xml.indexOf('>', start);
      if (end < 0) return undefined;
      handler.close(localName(xml.slice(start + 2, end).trimEnd()));
      return end + 1;
    }
    case QUESTION:
      return endAfter(xml, '?>', start);
    case EXCLAMATION:
      return readDeclaration(xml, start, handler);
    default:
      return readTag(xml, start, handler);
  }
}

function readDeclaration(xml: string, start: number, { text }: XmlHandler): number | undefined {
  if (xml.startsWith('<!--', start)) return endAfter(xml, '-->', start + 4);
  if (!xml.startsWith(CDATA, start)) return endAfter(xml, '>', start);
  const end = endAfter(xml, ']]>', start);
  if (end !== undefined) text?.(xml.slice(start + CDATA.length, end - 3));
  return end;
}

function endAfter(xml: string, ending: string, start: number): number | undefined {
  const end = xml.indexOf(ending, start);
  return end < 0 ? undefined : end + ending.length;
}

/** Looks at each character once: a search for the next "=" could go through the whole piece for every tag. */
function readTag(xml: string, start: number, { open, close }: XmlHandler): number | undefined {
  const attributes: XmlAttributes = {};
  let at = endOfName(xml, start + 1);
  const name = localName(xml.slice(start + 1, at));
  for (;;) {
    const code = xml.charCodeAt(at);
    if (Number.isNaN(code)) return undefined;
    if (code === GREATER) break;
    if (code <= SPACE || code === SLASH || code === EQUALS) {
      at++;
      continue;
    }
    const attributeStart = at;
    at = endOfName(xml, at);
    const attribute = xml.slice(attributeStart, at);
    while (xml.charCodeAt(at) <= SPACE || xml.charCodeAt(at) === EQUALS) at++;
    const quote = xml[at];
    if (quote !== '"' && quote !== "'") continue;
    const end = xml.indexOf(quote, at + 1);
    if (end < 0) return undefined;
    attributes[attribute] ??= decodeEntities(xml.slice(at + 1, end));
    at = end + 1;
  }
  open(name, attributes);
  if (xml.charCodeAt(at - 1) === SLASH) close(name);
  return at + 1;
}

function endOfName(xml: string, start: number): number {
  let at = start;
  for (;;) {
    const code = xml.charCodeAt(at);
    // Also at the end of the piece, where there is none.
    if (!(code > SPACE) || code === SLASH || code === EQUALS || code === GREATER) return at;
    at++;
  }
}

/** The predefined entities of XML. Others are ignored, since a file can declare ones that expand to gigabytes. */
function decodeEntities(text: string): string {
  if (!text.includes('&')) return text;
  return text.replace(
    /&(?:#x([\da-f]{1,6})|#(\d{1,7})|(lt|gt|amp|quot|apos));/gi,
    (all, hex, decimal, name) => {
      if (name) return NAMED[name] ?? all;
      const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
      return code <= LAST_CHARACTER ? String.fromCodePoint(code) : all;
    },
  );
}

/** A small XML file as a whole, without its texts. */
export function readXmlTree(bytes: Uint8Array): XmlElement {
  const root: XmlElement = { name: '', attributes: {}, children: [] };
  const outer = [root];
  readXml(bytes, {
    open(name, attributes) {
      const element = { name, attributes, children: [] };
      outer.at(-1)?.children.push(element);
      outer.push(element);
    },
    close: () => outer.pop(),
  });
  return root.children[0] ?? root;
}

/** The elements that lie on this path below another: "fonts/font". */
export function elementsAt({ children }: XmlElement, path: string): XmlElement[] {
  const [name, ...rest] = path.split('/');
  const found = children.filter((child) => child.name === name);
  return rest.length === 0 ? found : found.flatMap((child) => elementsAt(child, rest.join('/')));
}

export function attributesAt(element: XmlElement, path: string): XmlAttributes | undefined {
  return elementsAt(element, path)[0]?.attributes;
}

/** Of an attribute that says yes or no. */
export function isTrue(value: string | undefined): boolean {
  return value === '1' || value === 'true';
}

function localName(name: string): string {
  const colon = name.indexOf(':');
  return colon < 0 ? name : name.slice(colon + 1);
}
