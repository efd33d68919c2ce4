import { Parser } from 'htmlparser2';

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

/** Goes through an XML file piece by piece: as one string, a large sheet would take twice its size and more. */
export function readXml(bytes: Uint8Array, { open, text, close }: XmlHandler): void {
  const parser = new Parser(
    {
      onopentag: (name, attributes) => open(localName(name), attributes),
      ontext: text,
      onclosetag: (name) => close(localName(name)),
    },
    { xmlMode: true },
  );
  const decoder = new TextDecoder();
  for (let start = 0; start < bytes.length; start += PIECE) {
    parser.write(decoder.decode(bytes.subarray(start, start + PIECE), { stream: true }));
  }
  parser.end(decoder.decode());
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
  return name.slice(name.indexOf(':') + 1);
}
