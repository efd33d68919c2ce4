import { type Element, isTag, isText } from 'domhandler';
import { DomHandler, DomUtils, Parser } from 'htmlparser2';
import { type Block, checkDepth } from '../markup-blocks.ts';
import type { Layout } from '../typesetting/typeset-pdf.ts';
import { UnreadableDocument } from '../unreadable-document.ts';

type Value = string | number | boolean | null | Value[] | { [name: string]: Value };

export function readJson(source: string): Layout {
  return layOut(JSON.parse(source.replace(/^\ufeff/, '')));
}

export function readXml(source: string): Layout {
  const document = new DocumentTree();
  new Parser(document, { xmlMode: true }).end(source);
  const root = document.root.children.find(isTag);
  if (!root) throw new UnreadableDocument('DamagedFile');
  return layOut(fieldsOf(root));
}

class DocumentTree extends DomHandler {
  override onopentag(name: string, attributes: Record<string, string>): void {
    checkDepth(this.tagStack.length);
    super.onopentag(name, attributes);
  }
}

function layOut(value: Value): Layout {
  return { sections: [blocksOf('', value)], pageSize: 'A4' };
}

/** Records of one kind become a table, other values a line with their name. */
function blocksOf(name: string, value: Value): Block[] {
  if (isSimple(value)) {
    const text = `${value ?? ''}`.trim();
    return text ? [{ kind: 'paragraph', text: name ? `${name}: ${text}` : text }] : [];
  }
  const heading: Block[] = name ? [{ kind: 'heading', text: name }] : [];
  if (!Array.isArray(value)) {
    // What stands under no heading of its own comes first.
    const fields = Object.entries(value).sort(([, a], [, b]) => Number(isSimple(b)) - Number(isSimple(a)));
    return [...heading, ...fields.flatMap((field) => blocksOf(...field))];
  }
  const records = value.filter(isRecord);
  if (records.length < value.length || records.length === 0) {
    return [...heading, ...value.flatMap((one) => blocksOf('', one))];
  }
  const columns = [...new Set(records.flatMap((record) => Object.keys(record)))];
  const rows = records.map((record) => columns.map((column) => `${record[column] ?? ''}`));
  return [...heading, { kind: 'table', rows: [columns, ...rows] }];
}

function isSimple(value: Value): value is string | number | boolean | null {
  return value === null || typeof value !== 'object';
}

function isRecord(value: Value): value is Record<string, string | number | boolean | null> {
  return !isSimple(value) && !Array.isArray(value) && Object.values(value).every(isSimple);
}

/** Attributes and elements alike are fields; those of the same name are a list. Marked-up text is one text. */
function fieldsOf(element: Element): Value {
  const children = element.children.filter(isTag);
  const hasText = element.children.some((node) => isText(node) && node.data.trim());
  const fields: Record<string, Value> = { ...element.attribs };
  if (hasText || children.length === 0) {
    const text = DomUtils.textContent(element).replace(/\s+/g, ' ').trim();
    return Object.keys(fields).length === 0 ? text : { ...fields, [element.name]: text };
  }
  for (const [name, all] of Map.groupBy(children, (child) => child.name)) {
    const values = all.map(fieldsOf);
    fields[name] = values.length === 1 ? (values[0] ?? null) : values;
  }
  return fields;
}
