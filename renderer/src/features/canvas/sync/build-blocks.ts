import { Fragment, type Node, type NodeType, type Schema } from '@tiptap/pm/model';
import { contentOf } from './content.ts';
import type { MergedPiece } from './merge-pieces.ts';
import { commonContainers, type Line, needsBlank, type Piece } from './pieces.ts';

/** One line of the merged text, as each side has it. */
interface MergedLine {
  base?: Line | undefined;
  mine?: Line | undefined;
  theirs?: Line | undefined;
  inlines: Node[];
}

const sides = ['base', 'mine', 'theirs'] as const;

/**
 * Builds blocks from merged pieces. If a side has changed the type of a line or its containers, that change is kept.
 */
export function blocksOf(pieces: readonly MergedPiece[], schema: Schema): readonly Node[] {
  const root: Open = { node: schema.topNodeType.create(), children: [] };
  const open = [root];
  const closeTo = (depth: number) => {
    while (open.length > depth + 1) {
      const inner = close(open.pop() as Open);
      open.at(-1)?.children.push(inner);
    }
  };
  let previous: MergedLine | undefined;
  for (const line of linesOf(pieces)) {
    const block = blockOf(line, schema);
    const containers = containersOf(line);
    let depth = Math.min(previous ? sharedDepth(previous, line) : 0, open.length - 1, containers.length);
    while (depth > 0 && !fits((open[depth] as Open).node, containers[depth] ?? block)) depth -= 1;
    closeTo(depth);
    for (const node of containers.slice(depth)) open.push({ node, children: [] });
    const { node, children } = open.at(-1) as Open;
    const { canvasNid } = block.attrs;
    children.push(
      fits(node, block) ? block : (schema.nodes.paragraph as NodeType).create({ canvasNid }, block.content),
    );
    previous = line;
  }
  closeTo(0);
  return root.children;
}

/** A container to which blocks are still being added. */
interface Open {
  node: Node;
  children: Node[];
}

function close({ node, children }: Open): Node {
  const content = Fragment.from(children);
  if (node.type.validContent(content)) return node.copy(content);
  return node.type.createAndFill(node.attrs, content, node.marks) as Node;
}

function fits({ type }: Node, child: Node): boolean {
  return type.contentMatch.fillBefore(Fragment.from(child)) !== null;
}

function linesOf(pieces: readonly MergedPiece[]): MergedLine[] {
  const lines: MergedLine[] = [];
  let last: MergedPiece | undefined;
  for (const piece of pieces) {
    const { base, mine, theirs } = piece;
    const { node, isBeginning } = ownOf(piece);
    const line = lines.at(-1);
    if (isBeginning || !line || (line.mine ?? line.theirs)?.node.isLeaf) {
      lines.push({ base: base?.line, mine: mine?.line, theirs: theirs?.line, inlines: [] });
    }
    if (!isBeginning) {
      const { inlines } = lines.at(-1) as MergedLine;
      if (last && lacksSpace(last, piece)) inlines.push(node.type.schema.text(' '));
      inlines.push(changed(base?.node, mine?.node, theirs?.node, (a, b) => a.eq(b)));
    }
    last = piece;
  }
  return lines;
}

/** Whether two words were not adjacent on any side, so that the merged text needs a space between them. */
function lacksSpace(before: MergedPiece, after: MergedPiece): boolean {
  const [one, other] = [ownOf(before), ownOf(after)];
  if (!needsBlank(one) || !needsBlank(other)) return false;
  return !sides.some((side) => before[side] && before[side].index + 1 === after[side]?.index);
}

const ownOf = ({ base, mine, theirs }: MergedPiece) => (mine ?? theirs ?? base) as Piece;

/** The block of a merged line. Its type and attributes are mine if I have changed them, else theirs. */
function blockOf({ base, mine, theirs, inlines }: MergedLine, { nodes }: Schema): Node {
  const { type, attrs, marks } = changed(base?.node, mine?.node, theirs?.node, isOfSameKind);
  const content = Fragment.fromArray(
    inlines.map((inline) => (type.spec.code ? asCode(inline) : asText(inline))),
  );
  const canvasNid = theirs?.id ?? mine?.id ?? null;
  if (type.validContent(content)) return type.create({ ...attrs, canvasNid }, content, marks);
  return (nodes.paragraph as NodeType).create({ canvasNid }, content);
}

/** A line break is a character in code, and a node elsewhere. */
function asCode(inline: Node): Node {
  if (inline.type.name === 'hardBreak') return inline.type.schema.text('\n');
  return inline.isText ? inline.mark([]) : inline;
}

function asText(inline: Node): Node {
  return inline.text === '\n' ? (inline.type.schema.nodes.hardBreak as NodeType).create() : inline;
}

function containersOf({ base, mine, theirs }: MergedLine): readonly Node[] {
  const [old, my, their] = [base, mine, theirs].map((line) => line?.containers.map(({ node }) => node));
  if (!my || !their) return my ?? their ?? [];
  if (my.length !== their.length || old?.length !== my.length) {
    return changed(old, my, their, (a, b) => a.length === b.length);
  }
  return my.map((node, depth) => {
    const latest = their[depth] as Node;
    const { type, attrs, marks } = changed(old[depth], node, latest, isOfSameKind);
    const ids = 'canvasNid' in attrs && { canvasNid: latest.attrs.canvasNid ?? null };
    return type.create({ ...attrs, ...ids }, null, marks);
  });
}

function isOfSameKind(a: Node, b: Node): boolean {
  return contentOf(a.copy(Fragment.empty)) === contentOf(b.copy(Fragment.empty));
}

/** Counts the containers that a line shares with the line before it. */
function sharedDepth(previous: MergedLine, line: MergedLine): number {
  const [base, mine, theirs] = sides.map((side) => {
    const [one, other] = [previous[side], line[side]];
    return one && other && commonContainers(one, other);
  });
  const shared = changed(base, mine, theirs, Object.is);
  if (shared !== undefined) return shared;
  // The two lines come from different sides.
  const own = (line.mine ?? line.theirs) as Line;
  return commonContainers(own.previous, own);
}

/** My value if I have changed it, else theirs. */
function changed<Value>(
  base: Value | undefined,
  mine: Value | undefined,
  theirs: Value | undefined,
  isEqual: (a: Value, b: Value) => boolean,
): Value {
  if (mine === undefined || theirs === undefined) return (mine ?? theirs) as Value;
  return base === undefined || isEqual(base, mine) ? theirs : mine;
}
