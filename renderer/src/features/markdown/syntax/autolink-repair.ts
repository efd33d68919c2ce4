/*
 * Shortens links whose text is a bare address that ran too far, and returns the cut-off tail to
 * the parent as text. The tail may begin with the closing marker of an emphasis that the parser
 * could not see, so the opening is sought in the siblings before the link and the emphasis is
 * built by hand. Source positions are split along with the text, so nodes still tell where they
 * came from. The tree is changed in place.
 */
import type { Emphasis, Link, Parent, PhrasingContent, Root, Text } from 'mdast';
import type { Point, Position } from 'unist';
import { SKIP, visit } from 'unist-util-visit';

/** An address in running text may go on after these signs with letters of any script. */
const continuesAddress = new Set('/=?&#+');
const openingOf: Record<string, string> = { ')': '(', ']': '[', '}': '{' };
const trailingPunctuation = /[.,:;!?'"*_~]+$/;
/**
 * The marker must be a whole run: "***가" gives "***", while "****" or "**_" gives none.
 */
const leadingMarker = /^(?:\*{1,3}|_{1,3}|~{1,2})(?![*_~])/;

/**
 * Gives back what a bare address took along from the text behind it: Korean goes on without a space, and the markers
 * of an emphasis around the address count as parts of it.
 */
export function repairAutolinks() {
  return (tree: Root) => {
    visit(tree, 'link', (link, index, parent) => {
      if (parent && index !== undefined) repairAutolinkTail(link, index, parent);
      return SKIP;
    });
  };
}

function repairAutolinkTail(link: Link, index: number, parent: Parent): void {
  const [text, ...others] = link.children;
  if (text?.type !== 'text' || others.length > 0) return;
  const prefix = ['', 'http://', 'mailto:'].find((start) => link.url === start + text.value);
  const kept = text.value.slice(0, keptLengthOf(text.value));
  if (prefix === undefined || kept === '' || kept === text.value) return;

  const rest: Text = { type: 'text', value: text.value.slice(kept.length) };
  const [keptPosition, restPosition] = splitPosition(text.position, kept);
  link.url = prefix + kept;
  text.value = kept;
  text.position = keptPosition;
  if (link.position && keptPosition) link.position = { ...link.position, end: keptPosition.end };
  rest.position = restPosition;

  const marker = leadingMarker.exec(rest.value)?.[0];
  // The emphasis comes first because it takes nodes out of the parent and so moves the place where
  // the rest belongs.
  const end = marker ? emphasize(parent, index, marker, rest) : index;
  insertText(parent, end + 1, rest);
}

function keptLengthOf(text: string): number {
  const open: Record<string, number> = { '(': 0, '[': 0, '{': 0 };
  let length = 0;
  let before = '';
  for (const character of text) {
    const opening = openingOf[character];
    if (character in open) open[character] = (open[character] ?? 0) + 1;
    else if (opening) {
      if (!open[opening]) break;
      open[opening] -= 1;
    } else if (endsAddress(character, before)) break;
    length += character.length;
    before = character;
  }
  return text.slice(0, length).replace(trailingPunctuation, '').length;
}

/**
 * ASCII never ends an address here. Other punctuation does, but a Chinese, Japanese or Korean
 * letter does so only right after an ASCII sign that is not in continuesAddress: "m에" ends, "/정"
 * and then "정수" go on.
 */
function endsAddress(character: string, before: string): boolean {
  if (character <= '~') return false;
  if (/[\p{P}\p{S}]/u.test(character)) return true;
  return (
    /(?=\p{L})[\p{Script=Hangul}\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u.test(character) &&
    before <= '~' &&
    !continuesAddress.has(before)
  );
}

/**
 * Puts everything from the marker's opening before the link up to the link into an emphasis, and drops the marker
 * from the rest. Answers where the last node before the rest now stands.
 */
function emphasize(parent: Parent, linkIndex: number, marker: string, rest: Text): number {
  // Goes backwards so that the nearest opening wins. Nodes in between, such as other links, end up
  // inside the emphasis.
  for (let index = linkIndex - 1; index >= 0; index--) {
    const before = parent.children[index];
    if (before?.type !== 'text') continue;
    const at = findOpening(before.value, marker);
    if (at === -1) continue;

    const [headPosition, fromMarker] = splitPosition(before.position, before.value.slice(0, at));
    const [markerPosition, tailPosition] = splitPosition(fromMarker, marker);
    const [closingPosition, restPosition] = splitPosition(rest.position, marker);
    const head: Text = { type: 'text', value: before.value.slice(0, at), position: headPosition };
    const tail: Text = {
      type: 'text',
      value: before.value.slice(at + marker.length),
      position: tailPosition,
    };
    rest.value = rest.value.slice(marker.length);
    rest.position = restPosition;

    const between = parent.children.slice(index + 1, linkIndex + 1) as PhrasingContent[];
    const position = markerPosition &&
      closingPosition && { start: markerPosition.start, end: closingPosition.end };
    const emphasis = makeEmphasis(marker, tail.value ? [tail, ...between] : between, position);
    const replacement = head.value ? [head, emphasis] : [emphasis];
    parent.children.splice(index, linkIndex - index + 1, ...replacement);
    // Without a head the emphasis takes the place of the opening text. For "***앞 " and a link at 1
    // this answers 0, and the rest "가" goes to 1.
    return index + replacement.length - 1;
  }
  // No opening was found, so the rest keeps its marker as plain text.
  return linkIndex;
}

/** Where the last run of exactly this marker stands that can open an emphasis. */
function findOpening(text: string, marker: string): number {
  const sign = marker.charAt(0);
  // A negative start counts as 0 for lastIndexOf, so without the check a rejected marker at 0
  // would be found again forever.
  for (let at = text.lastIndexOf(marker); at !== -1; at = at > 0 ? text.lastIndexOf(marker, at - 1) : -1) {
    // Both are empty at the edges of the text. A marker at its very end may open, as "**" does
    // directly before a link.
    const [before, after] = [text.charAt(at - 1), text.charAt(at + marker.length)];
    if (before === sign || after === sign || /\s/.test(after)) continue;
    if (sign === '_' && /[\p{L}\p{N}]/u.test(before)) continue;
    return at;
  }
  return -1;
}

function makeEmphasis(marker: string, children: PhrasingContent[], position?: Position): PhrasingContent {
  if (marker.startsWith('~')) return { type: 'delete', children, position };
  if (marker.length === 1) return { type: 'emphasis', children, position };
  if (marker.length === 2) return { type: 'strong', children, position };
  const emphasis: Emphasis = {
    type: 'emphasis',
    children: [{ type: 'strong', children, position }],
    position,
  };
  return emphasis;
}

function insertText(parent: Parent, index: number, text: Text): void {
  if (text.value === '') return;
  // Joins the rest with a text that follows, so that no two text nodes stand side by side there.
  const next = parent.children[index];
  if (next?.type !== 'text') {
    parent.children.splice(index, 0, text);
    return;
  }
  next.value = text.value + next.value;
  if (next.position && text.position) next.position = { ...next.position, start: text.position.start };
}

/** The positions of a text's beginning and of what follows it. */
function splitPosition(
  position: Position | undefined,
  beginning: string,
): [Position | undefined, Position | undefined] {
  if (!position) return [undefined, undefined];
  const middle = advance(position.start, beginning);
  return [
    { start: position.start, end: middle },
    { start: middle, end: position.end },
  ];
}

function advance({ line, column, offset = 0 }: Point, text: string): Point {
  const lines = text.split(/\r\n|\r|\n/);
  const lastLength = lines.at(-1)?.length ?? 0;
  return {
    line: line + lines.length - 1,
    column: lines.length > 1 ? lastLength + 1 : column + lastLength,
    offset: offset + text.length,
  };
}
