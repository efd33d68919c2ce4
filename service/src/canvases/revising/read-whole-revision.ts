import { type Revision, readRevision } from './read-revision.ts';

/** Says that a change is meant for a canvas, and is no part of it. */
const inCanvas =
  /(?: (?:in|from|to|of))? (?:the|this|my|our) (?:canvas|draft|letter|notice|memo|e-?mail)\b|(?:(?<!\S)[이그저] )?(?:캔버스|초안|안내문|공지문?|편지|메일)(?:에서|에는|에|의|를|을)? ?/i;

/** "The last sentence" is no wording to look for. */
const place =
  /\b(?:sentences?|paragraphs?|lines?|parts?|sections?|items?|rows?|headings?|title)$|(?:문장|문단|단락|부분|항목|줄|행|제목)$/i;

/** Says nothing but that the text is too long: "Summarize the contract" is about something else. */
const onlyShorter = [
  /^(?:please |can you |could you )*(?:make|cut|trim|keep|shorten|condense|summari[sz]e)(?: (?:it|this|that|everything|a (?:bit|little)|much|down|more))*(?: (?:shorter|brief(?:er)?|concise))?(?: (?:to|in) \w+ sentences?)?[.!?\s]*$/i,
  /^(?:(?:이거|이걸|그걸|전체를?|전부|조금|좀|더|(?:한|두|세|네|\d+) ?문장으로) ?)*(?:줄여|짧게|간단히|간단하게|간결하게|요약해|축약해)\S*(?: \S*(?:줄여|해|만들어|써)\S*)?(?: ?(?:줘|주세요|줄래요?))?[.!?\s]*$/,
];

/**
 * Reads a request to change a canvas in which nothing is selected. `unselected`: it is about a place that only its user
 * can point at. Undefined unless the request names a canvas, or the conversation is about one anyway.
 */
export function readWholeRevision(
  request: string,
  isAboutCanvas: boolean,
): Revision | 'unselected' | undefined {
  const change = request.replace(inCanvas, ' ').trim();
  const isNamed = change !== request.trim();
  if (!isNamed && !isAboutCanvas) return undefined;
  const revision = readRevision(change);
  if (revision === undefined || revision === 'unknown') return undefined;
  switch (revision.kind) {
    case 'add':
    case 'write':
      return revision;
    case 'replace':
      return revision.from === undefined || place.test(revision.from) ? 'unselected' : revision;
    case 'shorten':
      return isNamed || onlyShorter.some((wish) => wish.test(change)) ? revision : undefined;
    case 'delete':
    case 'heading':
      return 'unselected';
    case 'list':
    case 'table':
      // "Make a table of the prices" asks for a file.
      return isNamed ? 'unselected' : undefined;
  }
}
