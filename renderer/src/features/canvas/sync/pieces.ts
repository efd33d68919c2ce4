import type { Node } from '@tiptap/pm/model';
import { readNodeId } from '../model/node-ids.ts';

/**
 * A block that holds other blocks, such as a list or a cell. Containers are compared by identity, since equal blocks
 * can share one `node`.
 */
export interface Container {
  node: Node;
}

/** A block that holds no other blocks, such as a paragraph or a horizontal rule. */
export interface Line {
  node: Node;
  id: number | null;
  /** From the outermost to the innermost. */
  containers: readonly Container[];
  previous: Line | null;
}

/** The smallest unit of a merge: the beginning of a line, a word, a space, a punctuation mark or a picture. */
export interface Piece {
  /** Pieces of two documents can match if their keys are equal. */
  key: string;
  /** For the beginning of a line, its whole block. */
  node: Node;
  isBeginning: boolean;
  line: Line;
  /** Within the list of all pieces. */
  index: number;
}

/** Counts the containers that hold both lines. */
export function commonContainers(a: Line | null, b: Line): number {
  const end = b.containers.findIndex((container, depth) => container !== a?.containers[depth]);
  return end < 0 ? b.containers.length : end;
}

/** Chinese and Japanese have no spaces between words, so each character is a piece of its own. */
const ALONE = '\\p{scx=Han}\\p{scx=Hiragana}\\p{scx=Katakana}';
const PARTS = new RegExp(`[${ALONE}]|(?:(?![${ALONE}])[\\p{L}\\p{M}\\p{N}])+|.`, 'gsu');
const WORD = /^[\p{L}\p{M}\p{N}]/u;
const BEGINS_ALONE = new RegExp(`^[${ALONE}]`, 'u');

/** Marks the beginning of a line. A line break would be ambiguous, since code contains them. */
const BEGINNING = '\0';

/** Whether the piece is a word, a picture or a rule, rather than a space, punctuation or a line break. */
export function hasContent({ node, isBeginning }: Piece): boolean {
  return isBeginning
    ? node.isLeaf
    : node.isText
      ? WORD.test(node.text ?? '')
      : node.type.name !== 'hardBreak';
}

/** Whether the piece is a word that has to be separated from other words by a space. */
export function needsBlank({ node, isBeginning }: Piece): boolean {
  return !isBeginning && WORD.test(node.text ?? '') && !BEGINS_ALONE.test(node.text ?? '');
}

/**
 * Lists the pieces of all blocks in one flat list, so that words keep their place when a line is split, joined, or
 * moved into a list or a table.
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
 * The keys by which the pieces of two documents are matched. Lines are recognised by their ids. When Enter splits a
 * line, both halves have its id: the half with more of the old words keeps it here. Lines whose ids are missing on the
 * other side can match as well.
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
