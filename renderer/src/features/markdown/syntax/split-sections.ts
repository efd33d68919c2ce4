import { OpenHtml } from './open-html.ts';

export interface MarkdownSection {
  text: string;
  /** Where it begins in the whole text. */
  start: number;
  /** The definitions of its links that stand elsewhere, to be parsed behind it. */
  definitions: string;
}

interface SplitOptions {
  /** Blocks are joined until they are about as long; 0 makes a section of each. */
  sectionLength?: number;
  /** Those that raw HTML in the text can become. */
  htmlElements: ReadonlySet<string>;
}

interface Outline {
  /** Where blocks begin that have nothing to do with what stands before them, the first one aside. */
  starts: readonly number[];
  /** Of links, by their labels. */
  definitions: ReadonlyMap<string, string>;
  /** Whatever followed would still belong to the last block. */
  isOpen: boolean;
}

/** Below twice this a text is parsed in one go. */
const SECTION_LENGTH = 2000;

const fence = /^ {0,3}(`{3,}(?!.*`)|~{3,}|\$\$(?!.*\$))/;
/** The one block that ends all others without an empty line between them. */
const heading = /^#{1,6}\s+\S/;
/** After an empty line these go on with a list, a quotation or indented code, if one stood before it. */
const continuesBlock = /^(?:\s|>|[-*+](?:\s|$)|\d{1,9}(?:[.)]?$|[.)]\s))/;

const definition =
  /^ {0,3}\[((?:[^[\]\\]|\\.)+)\]:\s*(?:<[^<>]*>|[^\s<]\S*)(?:\s+(?:"[^"]*"|'[^']*'|\([^()]*\)))?$/;
/** A footnote, which is numbered and listed for the whole text, or a definition that goes on in the next line. */
const concernsWholeText = / {0,3}\[(?:\^[^\]\n]+\]:|[^\]\n]+\]:[ \t]*\n[ \t]*\S)/y;
const label = /\[([^[\]]+)\]/g;

/**
 * Cuts a text into parts that can be parsed on their own. The parser takes several times as long for a text of twice
 * the length, and of an answer that is being written only the last section is ever new.
 */
export function splitSections(
  text: string,
  { sectionLength = SECTION_LENGTH, htmlElements }: SplitOptions,
): MarkdownSection[] {
  // A byte order mark is no text.
  const first = text.startsWith('\ufeff') ? 1 : 0;
  const outline = text.length > 2 * sectionLength ? findBlocks(text, first, htmlElements) : undefined;
  if (!outline) return [{ text: text.slice(first), start: first, definitions: '' }];

  const starts = joinShortBlocks([first, ...outline.starts, text.length], sectionLength);
  return starts.map((start, i) => {
    const section = text.slice(start, starts[i + 1]);
    const isOpen = outline.isOpen && i === starts.length - 1;
    return { text: section, start, definitions: isOpen ? '' : definitionsFor(section, outline.definitions) };
  });
}

/** Nothing for a text that has to stay whole. */
function findBlocks(text: string, first: number, htmlElements: ReadonlySet<string>): Outline | undefined {
  const starts: number[] = [];
  const definitions = new Map<string, string>();
  const html = new OpenHtml(htmlElements);
  let openFence: string | undefined;
  /** The block holds something that can go on after an empty line. */
  let isContinuable = false;
  let isAfterEmptyLine = true;
  let isAfterDefinition = false;

  for (let position = first, next = first; position < text.length; position = next) {
    const lineEnd = text.indexOf('\n', position);
    next = lineEnd === -1 ? text.length : lineEnd + 1;
    const line = text.slice(position, next).trimEnd();
    const marker = fence.exec(line)?.[1];
    if (openFence) {
      if (marker?.startsWith(openFence) && line.trim() === marker) openFence = undefined;
      isAfterEmptyLine = false;
      continue;
    }

    const wasOpen = html.isOpen;
    html.read(line);
    const isMarkdown = !wasOpen && !html.isInBlock;
    concernsWholeText.lastIndex = position;
    if (isMarkdown && concernsWholeText.test(text)) return undefined;

    const isContinuation = isContinuable && continuesBlock.test(line);
    const isBlock =
      (isAfterEmptyLine && line !== '' && !isContinuation) || (isMarkdown && heading.test(line));
    if (isBlock && !wasOpen) {
      if (position > first) starts.push(position);
      isContinuable = false;
    }
    isContinuable ||= line !== '' && continuesBlock.test(line);

    const canDefine: boolean = isMarkdown && (isAfterEmptyLine || isAfterDefinition);
    const name: string | undefined = canDefine ? definition.exec(line)?.[1] : undefined;
    if (name !== undefined && !definitions.has(keyOf(name))) definitions.set(keyOf(name), line);
    isAfterDefinition = name !== undefined;
    isAfterEmptyLine = line === '';
    if (isMarkdown) openFence = marker;
  }
  return { starts, definitions, isOpen: openFence !== undefined || html.isOpen };
}

/** Where sections begin. A block that is long by itself shares its section with no other. */
function joinShortBlocks(bounds: readonly number[], sectionLength: number): number[] {
  const starts: number[] = [];
  for (const [i, bound] of bounds.slice(0, -1).entries()) {
    const isLong = (bounds[i + 1] ?? bound) - bound >= 2 * sectionLength;
    const last = starts.at(-1);
    if (last === undefined || isLong || bound - last >= sectionLength) starts.push(bound);
  }
  return starts;
}

function definitionsFor(section: string, definitions: Outline['definitions']): string {
  if (definitions.size === 0) return '';
  const used = new Set(
    [...section.matchAll(label)].flatMap(([, name = '']) => definitions.get(keyOf(name)) ?? []),
  );
  return used.size > 0 ? `\n\n${[...used].join('\n')}` : '';
}

/** Labels are the same however they are spaced and capitalised. */
function keyOf(name: string): string {
  return name.trim().replace(/\s+/g, ' ').toLowerCase();
}
