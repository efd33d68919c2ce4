import { asMarkdown } from '../../answers/answer-text.ts';
import { likeness } from '../elements/likeness.ts';
import { ancestorsOf, descendantsOf, type UiElement } from '../elements/ui-element.ts';

const MOST_ROWS = 100;
/** The table itself is asked for, not something that stands in it. */
const english =
  /^(?:please )?(?:read|show|give|list|tell)(?: me)?(?: out)?(?: all of)? (?:the |this )?(?:(.*) )?table(?: of (.+?))?(?: (?:on|from|in) .*)?$/i;
const korean = /^(?:(.*) )?표(?:를|의 내용을?)?(?: .*)?$/;

/** The table that a question asks for as a whole, in Markdown. Of several, the one whose caption or heading it names. */
export function findTable(question: string, elements: readonly UiElement[]): string | undefined {
  const match = english.exec(question) ?? korean.exec(question);
  if (!match) return undefined;
  const name = match.slice(1).find(Boolean) ?? '';
  const tables = elements.filter(({ role }) => /^(?:table|grid|treegrid)$/.test(role));
  const named = tables.map((table) => ({ table, likeness: name ? likenessOf(name, table, elements) : 0 }));
  const [best] = named.toSorted((one, other) => other.likeness - one.likeness);
  return best && toMarkdown(rowsOf(descendantsOf(elements, best.table)));
}

function likenessOf(name: string, table: UiElement, elements: readonly UiElement[]): number {
  const before = elements.slice(0, elements.indexOf(table));
  const heading = before.findLast(({ role }) => role === 'heading');
  const titles = [table, ...(heading ? [heading] : []), ...ancestorsOf(elements, table)];
  return Math.max(...titles.map((title) => likeness(name, title.name)));
}

function rowsOf(elements: readonly UiElement[]): string[][] {
  const rows = elements.filter(({ role }) => role === 'row');
  return rows.map((row) =>
    descendantsOf(elements, row)
      .filter(({ role }) => /^(?:columnheader|rowheader|cell|gridcell)$/.test(role))
      .map(({ name }) => name),
  );
}

function toMarkdown(rows: readonly string[][]): string | undefined {
  const filled = rows.filter((cells) => cells.some(Boolean));
  const [head, ...others] = filled.slice(0, MOST_ROWS + 1);
  if (!head || others.length === 0) return undefined;
  const toLine = (cells: readonly string[]) => `| ${cells.map((cell) => asMarkdown(cell)).join(' | ')} |`;
  return [toLine(head), toLine(head.map(() => '---')).replaceAll('\\', ''), ...others.map(toLine)].join('\n');
}
