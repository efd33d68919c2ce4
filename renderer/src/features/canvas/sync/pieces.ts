import type { Node } from '@tiptap/pm/model';
import { readNodeId } from '../model/node-ids.ts';

/** A list, an item, a cell: each has one of its own, however alike they are. */
export interface Container {
  node: Node;
}

/** A paragraph, a heading, a rule: all that holds text or nothing. */
export interface Line {
  node: Node;
  id: number | null;
  /** From the outermost to the innermost. */
  containers: readonly Container[];
  previous: Line | null;
}

/** The beginning of a line, a word, a blank, a sign or a picture. */
export interface Piece {
  /** Pieces of two documents with the same key can be the same. */
  key: string;
  /** Of a line the whole block. */
  node: Node;
  isBeginning: boolean;
  line: Line;
  /** In its row. */
  index: number;
}

/** How many lists, items and the like hold both lines. */
export function commonContainers(a: Line | null, b: Line): number {
  const end = b.containers.findIndex((container, depth) => container !== a?.containers[depth]);
  return end < 0 ? b.containers.length : end;
}

/** Scripts without blanks between words: of these each character counts. */
const ALONE = '\\p{scx=Han}\\p{scx=Hiragana}\\p{scx=Katakana}';
const PARTS = new RegExp(`[${ALONE}]|(?:(?![${ALONE}])[\\p{L}\\p{M}\\p{N}])+|.`, 'gsu');
const WORD = /^[\p{L}\p{M}\p{N}]/u;
const BEGINS_ALONE = new RegExp(`^[${ALONE}]`, 'u');

/** No text has it, while code has line breaks. */
const BEGINNING = '\0';

/** Whether something is lost when this is gone. */
export function hasContent({ node, isBeginning }: Piece): boolean {
  return isBeginning
    ? node.isLeaf
    : node.isText
      ? WORD.test(node.text ?? '')
      : node.type.name !== 'hardBreak';
}

/** Two of these beside each other would be read as one. */
export function needsBlank({ node, isBeginning }: Piece): boolean {
  return !isBeginning && WORD.test(node.text ?? '') && !BEGINS_ALONE.test(node.text ?? '');
}

/**
 * Blocks written out in one row, in which a line that was split, joined, or moved into a list or a table still has its
 * words at the same place.
 */
export function piecesOf(blocks: readonly Node[]): Piece[] {
  const pieces: Piece[] = [];
  let previous: Line | null = null;
  const visit = (node: Node, containers: readonly Container[]) => {
    if (!node.isTextblock && !node.isLeaf) {
      const inner = [...containers, { node }];
      for (const child of node.children) visit(child, inner);
      return;
    }
    const line: Line = { node, id: readNodeId(node), containers, previous };
    previous = line;
    const add = (key: string, part: Node, isBeginning = false) =>
      pieces.push({ key, node: part, isBeginning, line, index: pieces.length });
    add(`${BEGINNING}${node.isLeaf ? node.type.name : ''}`, node, true);
    for (const inline of node.children) {
      if (inline.isText) {
        const { schema } = node.type;
        for (const text of inline.text?.match(PARTS) ?? []) add(text, schema.text(text, inline.marks));
      } else add(JSON.stringify(inline), inline);
    }
  };
  for (const block of blocks) visit(block, []);
  return pieces;
}

/**
 * What to compare two rows by. Lines are known by their ids. Enter leaves an id with both halves of a line: here the one
 * keeps it that holds more of the old words. Lines whose ids are not on the other side may be the same as well.
 */
export function keysOf(
  base: readonly Piece[],
  side: readonly Piece[],
): [readonly string[], readonly string[]] {
  const known = new Map<number, Piece>();
  for (const piece of base) {
    const { id } = piece.line;
    if (piece.isBeginning && id !== null && !known.has(id)) known.set(id, piece);
  }
  const owners = new Map<number, { piece: Piece; score: number }>();
  for (const piece of side) {
    const { id } = piece.line;
    const before = id === null ? undefined : known.get(id);
    if (!piece.isBeginning || id === null || !before) continue;
    const score = commonWords(before.node, piece.node);
    const other = owners.get(id);
    const isOwner = !other || score > other.score;
    if (isOwner) owners.set(id, { piece, score });
    if (other) (isOwner ? other.piece : piece).line.id = null;
  }
  const names = new Map<Piece, string>();
  for (const [id, { piece }] of owners) {
    for (const same of [known.get(id) as Piece, piece]) names.set(same, `${same.key}${id}`);
  }
  const keyOf = (piece: Piece) => names.get(piece) ?? piece.key;
  return [base.map(keyOf), side.map(keyOf)];
}

function commonWords(before: Node, after: Node): number {
  const words = new Set(after.textContent.split(/\s+/));
  return before.textContent.split(/\s+/).filter((word) => word && words.has(word)).length;
}
