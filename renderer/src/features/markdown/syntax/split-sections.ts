export interface MarkdownSection {
  text: string;
  /** Where it begins in the whole text. */
  start: number;
}

/** Below twice this a text is parsed in one go; above, a section is about as long. */
const SECTION_LENGTH = 2000;

/** What one part of a text can say about another: definitions, footnotes, and elements in HTML. */
const reachesFurther = /^ {0,3}(?:\[[^\]\n]+\]:|<)/;

const fence = /^ {0,3}(`{3,}(?!.*`)|~{3,}|\$\$(?!.*\$))/;
/** After an empty line these may go on with what stood before it. */
const continues = /^(?:\s|[-*+>]|\d{1,9}(?:[.)]|$)|$)/;

/**
 * Cuts a long text where nothing before has to do with what follows. The parser takes several times as long for a text
 * of twice the length, and of an answer that is being written only the last section is ever new.
 */
export function splitSections(text: string, sectionLength = SECTION_LENGTH): MarkdownSection[] {
  // A byte order mark is no text.
  let start = text.startsWith('\ufeff') ? 1 : 0;
  const whole = [{ text: text.slice(start), start }];
  if (text.length <= 2 * sectionLength) return whole;

  const sections: MarkdownSection[] = [];
  let openFence: string | undefined;
  let isAfterEmptyLine = false;
  let position = start;
  while (position < text.length) {
    const lineEnd = text.indexOf('\n', position);
    const next = lineEnd === -1 ? text.length : lineEnd + 1;
    const line = text.slice(position, next).trimEnd();
    if (!openFence && reachesFurther.test(line)) return whole;
    const canBegin = isAfterEmptyLine && !openFence && !continues.test(line);
    if (canBegin && position - start >= sectionLength) {
      sections.push({ text: text.slice(start, position), start });
      start = position;
    }
    const marker = fence.exec(line)?.[1];
    if (!openFence) openFence = marker;
    else if (marker?.startsWith(openFence) && line.trim() === marker) openFence = undefined;
    isAfterEmptyLine = line === '';
    position = next;
  }
  sections.push({ text: text.slice(start), start });
  return sections;
}
