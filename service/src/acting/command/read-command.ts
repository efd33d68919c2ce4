import type { Act } from './acts.ts';
import { mentionOfApplication } from './app-names.ts';
import { type Family, isFollowUp, type LatestWork } from './latest-work.ts';
import { withoutParticle } from './particles.ts';
import { readEnglish } from './read-english.ts';
import { readKorean } from './read-korean.ts';
import { ADDRESS, QUOTE, Wording } from './wording.ts';

export interface Command {
  family: Family;
  acts: Act[];
  wording: Wording;
  /** False if the words could also ask for something else, such as a draft. */
  isSure: boolean;
  /** The only sign of a command: a name as in "Open Sketchbook". It may also be that of a document. */
  guessedApp?: string;
  /** A question for the documents that the open page may answer if they don't. */
  isSecondChoice?: true;
}

const web =
  /\b(?:web ?page|web ?site|site|browser|link|(?:this|the|that|next|previous|first|last) page|home ?page)\b|페이지|사이트|브라우저|링크/i;
/** The page on view in the browser, also if no answer has used it yet. */
const thisPage =
  /\b(?:this|the open|the current) (?:web ?)?(?:page|site|tab)\b|(?:이|지금|현재|열린|열려 있는) ?(?:웹 ?)?(?:페이지|사이트)/i;
/** Another page of a list, which the open one has a link for. */
const otherPage = [
  /^(?:please )?(?:(?:go|move|turn|flip|take me|show me|open)(?: on| over)? ?(?:to )?)?(?:the )?((?:next|previous|first|last) page|page \d+)(?: please)?[.!]*$/i,
  /^((?:다음|이전|첫|마지막|\d+) ?페이지)(?:로|를)?(?: (?:가|넘|이동|보여|열어)\S*(?: (?:가|줘|주세요))*)?[.!]*$/,
];
const wholeTable = /\btable\b|(?:^| )표(?:를|의)? /i;
/** What the user owns, and no website. */
const ownDocuments = /\b(?:documents?|files?|folders?|projects?)\b|문서|파일|폴더|프로젝트/i;
/** Words for the page or window that is open. */
const pointing: Record<Family, RegExp> = {
  browser:
    /\b(?:this|that|the|current|open) (?:page|site|website|web page|browser|tab)\b|(?<!\b(?:is|are|was|if) )\bthere\b|\b(?:here|it)\b|(?:이|그|지금|현재|열린) ?(?:페이지|사이트|화면)|여기|거기|적혀|쓰여|\bthe (?:word|phrase)\b|(?:라는|이란) (?:말|단어|글자|문구)|^읽어/i,
  computer:
    /\b(?:it|this|that|there) (?:says?|shows?|reads?|displays?)\b|\b(?:does it|is it) \w+ing\b|\bdoes it (?:say|show|read)\b|\b(?:result|window|playing)\b|\bread (?:it|that)\b|^읽어|결과|적혀|쓰여|(?<!\p{L})(?:창|화면)에/iu,
};
const asking: readonly Act['kind'][] = ['tell', 'show', 'find', 'search', 'look', 'unknown'];
/** These can't be questions about documents. */
const unmistakable: readonly Act['kind'][] = ['press', 'tick', 'scroll', 'key', 'back', 'undo'];

/** A quotation with a place to write it: "'Hello' in the editor". */
const placed = new RegExp(`${QUOTE}\\S* (?:in|into|on|to) |[^에]에(?:다가?|서)? ${QUOTE}`, 'u');

const hasQuote = new RegExp(QUOTE);
/** As clear as a quotation: a text behind a colon ("Write the following in the editor: ..."), or a field. */
const following = /\bthe following\b[^:]*: |(?:줘|주세요): |[칸란]에 /i;
/**
 * A quotation with the name of an application: "'Hello' in Sketchbook". Only applications, languages and file formats are
 * capitalised there without an article, and the latter two are excluded.
 */
const named = new RegExp(
  `${QUOTE} (?:in|into) (?!(?:English|Korean|Japanese|Chinese|French|German|Spanish|Italian|Latin)\\b)(?!PDF\\b|CSV\\b)[A-Z][\\w+-]*[.!]?$`,
  'u',
);

const starting = /^(?:open|launch|start|run|switch to|close|quit|exit)\b|(?:켜|실행|띄워|종료)\S*(?: \S+)?$/i;
const properName = /^(?:[A-Z][\w+-]*(?: [A-Z\d][\w+-]*){0,2}|\p{Script=Hangul}+)$/u;

/** The name of an unknown application that is to be opened or closed. */
function guessApp(act: Act): string | undefined {
  if ((act.kind !== 'open' && act.kind !== 'do') || !starting.test(act.said)) return undefined;
  const name = withoutParticle(act.what);
  return properName.test(name) ? name : undefined;
}

/**
 * Reads a question as a command for the browser or another application. Returns undefined if it is none, or if the client
 * has no tools for it.
 */
export function readCommand(
  question: string,
  tools: Record<string, unknown>,
  latest?: LatestWork,
): Command | undefined {
  const wording = new Wording(question);
  const { text } = wording;
  const isOnPage = isPageOnView(tools) && !ownDocuments.test(text);
  const [, page] = otherPage.map((each) => each.exec(text)).find(Boolean) ?? [];
  const acts: Act[] =
    page && isOnPage ? [{ kind: 'press', what: page, said: text }] : inOrder(readActs(text));
  const [first] = acts;
  if (!first) return undefined;
  const commandFor = (family: Family, isSure: boolean) =>
    family in tools ? { family, acts, wording, isSure } : undefined;

  if (new RegExp(ADDRESS).test(text)) return commandFor('browser', true);
  if (first.kind === 'look') return commandFor(latest?.family ?? 'computer', true);
  const app = latest?.app && isNamed(latest.app, text) ? 'known' : mentionOfApplication(text);
  if (first.kind === 'unknown')
    return latest && isFollowUp(text, latest) ? commandFor(latest.family, false) : undefined;
  const guessedApp = latest || app ? undefined : guessApp(first);
  if (guessedApp && 'computer' in tools)
    return { family: 'computer', acts, wording, isSure: false, guessedApp };
  if (/^(?:do|undo)$/.test(first.kind) && !latest && !app) return undefined;
  const isAsking = acts.every(({ kind }) => asking.includes(kind));
  const isPlain = acts.some(({ kind }) => unmistakable.includes(kind));
  const isQuoted = acts.some(
    (act) => act.kind === 'fill' && (hasQuote.test(act.what) || following.test(text)),
  );
  if (app === 'known' || (app && !isAsking)) return commandFor('computer', isPlain || isQuoted);
  if (isAsking) {
    if (thisPage.test(text)) return commandFor('browser', false);
    // The documents answer if the page has nothing.
    if (isOnPage && acts.every(({ kind }) => kind === 'search')) return commandFor('browser', false);
    if (latest && pointing[latest.family].test(text)) return commandFor(latest.family, false);
    // Looking at another application needs the user's consent, which nobody expects to be asked for here.
    const isTable = isOnPage && wholeTable.test(text);
    const command = (isTable || latest?.family === 'browser') && commandFor('browser', false);
    return command && acts.every(({ kind }) => kind === 'tell' || (isTable && kind === 'show'))
      ? { ...command, isSecondChoice: true }
      : undefined;
  }
  if (web.test(text)) return commandFor('browser', isPlain);
  if (latest) return commandFor(latest.family, isPlain || hasQuote.test(text));
  if (placed.test(text)) return commandFor('computer', named.test(text));
  return isPlain ? commandFor('browser', false) : undefined;
}

/** The client says whether its user sees a web page. */
function isPageOnView({ browser }: Record<string, unknown>): boolean {
  return (browser as { page_on_view?: boolean } | undefined)?.page_on_view === true;
}

const isNamed = (app: string, text: string) =>
  ` ${text.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, ' ')}`.includes(` ${app.toLowerCase()}`);

/** Korean names may occur in an English command: "press 취소". */
function readActs(text: string): Act[] {
  const korean = /\p{Script=Hangul}/u.test(text) ? readKorean(text) : [];
  return korean.some(({ kind }) => kind !== 'unknown') ? korean : readEnglish(text);
}

/** Moves texts that were added in a later sentence before the step that sends the form. */
function inOrder(acts: readonly Act[]): Act[] {
  const ordered: Act[] = [];
  for (const act of acts) {
    const last = ordered.at(-1);
    const isLate = act.kind === 'fill' && act.isAdded && last && /^(?:do|send|press)$/.test(last.kind);
    ordered.splice(isLate ? -1 : ordered.length, 0, act);
  }
  return ordered;
}
