import { isHangul } from '../../answers/language/terms.ts';
import { ALIKE, likeness } from './likeness.ts';
import { findByPlace, placeNamed } from './ordinal.ts';
import { isPressable, type UiElement } from './ui-element.ts';

export interface Found<Element = UiElement> {
  element: Element;
  likeness: number;
  /** How many other elements fit equally well. */
  others: number;
}

/**
 * Finds the element that the words name best. They may also name what it belongs to, as in "the Delete button of invoice
 * 4471", to tell it from others with the same name.
 */
export function findNamed<Element extends UiElement>(
  words: string,
  elements: readonly Element[],
  isWanted: (element: UiElement) => boolean,
): Found<Element> | undefined {
  const placed = findByPlace(words, elements, isWanted);
  if (placed) return { element: placed, likeness: 1, others: 0 };
  const rated = elements.flatMap((element, i) => {
    return isWanted(element) ? [{ element, i, likeness: likeness(words, element.name) }] : [];
  });
  const best = Math.max(0, ...rated.map((one) => one.likeness));
  if (best >= ALIKE) {
    const found = rated.filter((one) => one.likeness === best);
    const enabled = found.find(({ element }) => !element.states.has('disabled')) ?? found[0];
    return enabled && { element: enabled.element, likeness: best, others: found.length - 1 };
  }
  const beside = rated
    .map(({ element, i }) => ({
      element,
      likeness: likenessWithin(words, element, surroundingsOf(elements, i)),
    }))
    .sort((one, other) => other.likeness - one.likeness);
  const [first] = beside;
  return first && first.likeness >= ALIKE ? { ...first, others: 0 } : undefined;
}

/** Whether the words as a whole are the name of something to press, and need not be read in any other way. */
export function namesControl(words: string, elements: readonly UiElement[]): boolean {
  return (findNamed(words, elements, isPressable)?.likeness ?? 0) > 0.9;
}

/** Verbs that only mean a click on the element that is named. */
const operating =
  /^(?:펼치기|접기|틀기|멈추기|열기|닫기|만들기|make|create|expand|collapse|open|play|show|unfold)$/i;

/** Puts the verb in its place: at the end in Korean, else at the beginning. */
export function sayDoing(verb: string, rest: string): string {
  return (isHangul(verb) ? `${rest} ${verb}` : `${verb} ${rest}`).trim();
}

/**
 * Finds the element for an action: "reserve" "The Salt Path" is the "Reserve" button beside "The Salt Path". Several
 * elements may be named after the verb; the rest of the words tells which one is meant.
 */
export function findDoing<Element extends UiElement>(
  verb: string,
  rest: string,
  elements: readonly Element[],
  isWanted: (element: UiElement) => boolean,
): Found<Element> | undefined {
  const exact = findNamed(sayDoing(verb, rest), elements, isWanted);
  if (exact && exact.likeness >= 0.9) return exact;
  const fitting = elements.filter((element) => isWanted(element) && likeness(verb, element.name) >= ALIKE);
  // A link with this name usually only leads to the page where the action is possible.
  const buttons = fitting.filter(({ role }) => role !== 'link');
  const named = buttons.length > 0 ? buttons : fitting;
  // "Add the second product" means the second "Add" button.
  const placed = named.at(placeNamed(rest) ?? named.length) ?? findByPlace(rest, named, () => true);
  if (placed) return { element: placed, likeness: 1, others: 0 };
  const beside = named
    .map((element) => {
      const isOwn = (word: string) => likeness(word, element.name) >= ALIKE;
      const others = rest.split(/\s+/).filter((word) => !isOwn(word));
      return {
        element,
        likeness: nearness(others.join(' '), surroundingsOf(elements, elements.indexOf(element))),
      };
    })
    .sort((one, other) => other.likeness - one.likeness);
  const [first] = beside;
  // "결재 목록을 펼쳐" ("expand the approval list") clicks the element "결재 목록".
  if (!first) return operating.test(verb) && rest ? findNamed(rest, elements, isWanted) : undefined;
  return { ...first, others: first.likeness > 0 ? 0 : named.length - 1 };
}

/** How many elements before another one may tell what it belongs to. */
const NEAR = 6;

/** The names of an element's ancestors and of the elements right before it. */
function surroundingsOf(elements: readonly UiElement[], index: number): { text: string; distance: number }[] {
  const { depth = 0 } = elements[index] ?? {};
  const around: { text: string; distance: number }[] = [];
  let outer = depth;
  for (let i = index - 1; i >= 0 && (outer > 0 || index - i <= NEAR); i--) {
    const one = elements[i];
    if (!one) break;
    const isOuter = one.depth < outer;
    if (isOuter) outer = one.depth;
    // All elements belong to the document, so its title tells nothing about this one.
    if (one.name && (isOuter ? one.depth > 0 : index - i <= NEAR))
      around.push({ text: one.name, distance: index - i });
  }
  return around;
}

/** Rates an element if some of the words name it and the others something near it. Nearer is better. */
function likenessWithin(
  words: string,
  { name }: UiElement,
  around: readonly { text: string; distance: number }[],
): number {
  const parts = words.split(/\s+/);
  let best = 0;
  for (let i = 1; i < parts.length; i++) {
    const [start, end] = [parts.slice(0, i).join(' '), parts.slice(i).join(' ')];
    for (const [own, other] of [
      [start, end],
      [end, start],
    ] as const) {
      const named = likeness(own, name);
      if (named < ALIKE) continue;
      const beside = nearness(other, around);
      if (beside > 0) best = Math.max(best, 0.9 * named - (1 - beside));
    }
  }
  return best;
}

/** How near the text is that the words name: from 0 if there is none, to 1. */
function nearness(words: string, around: readonly { text: string; distance: number }[]): number {
  // Both directions: "the cargo bike" is listed under the heading "Cargo".
  const isNamed = (text: string) => likeness(words, text) >= ALIKE || likeness(text, words) >= ALIKE;
  const near = words && around.find(({ text }) => isNamed(text));
  if (near) return 1 - near.distance / 1000;
  // "필터의 취소" is "the Cancel of the filters".
  const owner = words.replace(/(?<=\p{Script=Hangul})의$/u, '');
  return owner === words ? 0 : nearness(owner, around);
}
