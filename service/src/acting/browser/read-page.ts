import type { Paragraph } from '../../answers/find-in-text.ts';
import { questionWords } from '../../answers/language/question-words.ts';
import { termsIn } from '../../answers/language/terms.ts';
import { essential } from '../elements/likeness.ts';
import type { UiElement } from '../elements/ui-element.ts';
import type { Events } from '../tools.ts';
import type { Browser } from './browser.ts';
import { paragraphsOf, summaryOf } from './paragraphs.ts';
import { findTable } from './read-table.ts';

const MAX_EXCERPTS = 3;
const MAX_EXCERPT = 300;

/** Quotes the places where a page contains the words, exactly or in another grammatical form. */
export async function* findWords(browser: Browser, words: string): Events<void> {
  const { tools } = browser;
  const { texts } = tools;
  const page = yield* browser.readWhole();
  const paragraphs = paragraphsOf(page);
  const lines = paragraphs.map(({ text }) => text);
  const asked = words.toLowerCase();
  const exact = lines.filter((text) => text.toLowerCase().includes(asked));
  const terms = termsIn(essential(words));
  const hasAll = (text: string) => {
    const known = new Set(termsIn(text));
    return terms.length > 0 && terms.every((term) => known.has(term));
  };
  const found = exact.length > 0 ? exact : lines.filter(hasAll);
  if (found.length === 0) {
    const answers = await tools.findInText(words, paragraphs);
    // "환불 규정" ("refund policy") may be called otherwise on the page, but the refund will be there.
    const isPart = (word: string) =>
      word.length > 1 && lines.some((text) => text.toLowerCase().includes(word));
    const part = asked.includes(' ') && essential(asked).split(' ').find(isPart);
    if (part && answers.length === 0) return yield* findWords(browser, part);
    if (answers.length === 0) return tools.reportMissing(texts.notFound(words));
    return tools.reportAnswer(texts.answered(page.title || page.url, answers));
  }
  const excerpts = found.slice(0, MAX_EXCERPTS).map((text) => excerpt(text, asked));
  tools.reportAnswer(texts.found(words, found.length, excerpts));
}

function excerpt(text: string, words: string): string {
  if (text.length <= MAX_EXCERPT) return text;
  const start = Math.max(0, text.toLowerCase().indexOf(words) - MAX_EXCERPT / 2);
  const part = text.slice(start, start + MAX_EXCERPT);
  return `${start > 0 ? '…' : ''}${part}${start + MAX_EXCERPT < text.length ? '…' : ''}`;
}

/** Questions about the page as a whole, which are answered by a summary. */
const wholePage =
  /\babout$|\bwhat(?:['’]s| is) new\b|새로운 (?:거|것|게|소식)|새 소식|summar|overview|\bgist\b|what (?:does|do) (?:it|they|the page|this page|the site) say$|what(?:'s|’s| is| stands) (?:there|here|on it|on the page|this|it)$|^(?:read|show|look at)(?: me)? (?:it|the page|this page|this|that)?(?: to me)?$|요약|정리|훑어|(?:무슨|어떤|뭐 ?하는|무엇을 하는) ?(?:내용|페이지|사이트|곳|글|회사|이야기|얘기)|뭐에 (?:대한|관한)|^(?:내용|뭐라고|뭐가|뭐)[^ ]*( (?:나와|있|적혀|써|쓰여)\S*)*( ?(?:읽어|알려|말해|설명해|보여|봐)\S*)?$/i;

/** "On this page" and the like: must not count as words to look for. */
const place =
  /\b(?:the|this|that) (?:web ?)?(?:page|site|website)(?:['’]s)?\b|(?:이|그)? ?(?:페이지|사이트)\S*/gi;

const checking = /^(?:please )?(?:check|see|find out|look|tell me|let me know) (?:if|whether) /i;

/** How many links are followed in search of an answer. */
const MAX_LINKS = 2;

/** Answers a question from the page, or else from a linked page whose link fits the question. */
export async function* tellAbout(browser: Browser, question: string, staysOnPage = false): Events<void> {
  const { tools } = browser;
  const { texts } = tools;
  const asked = question.replace(/[?.!\s]+$/, '');
  const table = findTable(asked, (yield* browser.readWhole()).elements);
  if (table)
    return tools.reportAnswer(texts.shownTable(browser.page?.title || browser.page?.url || '', table));
  const wanted = question.replace(checking, '').replace(place, ' ');
  for (let followed = 0; asked && !wholePage.test(asked); followed++) {
    const page = yield* browser.readWhole();
    const found = await findAnswer(browser, wanted, paragraphsOf(page));
    const links = page.elements.filter(({ role, ref }) => role === 'link' && ref !== undefined);
    const isLink = (text: string) => links.some(({ name }) => name === text);
    if (found.length > 0 && !found.every(isLink))
      return tools.reportAnswer(texts.answered(page.title || page.url, found));
    const link = followed < MAX_LINKS && !staysOnPage ? await chooseLink(browser, wanted, links) : undefined;
    if (!link) return tools.reportMissing(texts.notFound(asked));
    yield* browser.runOn('browser_click', link);
  }
  const page = yield* browser.readWhole();
  const title = page.title || page.url;
  const { headings, texts: said } = summaryOf(page);
  tools.reportAnswer(
    said.length + headings.length > 0 ? texts.about(title, headings, said) : texts.aboutEmpty(title),
  );
}

/** Words that answer common questions on pages: "몇 시까지 해?" ("how late?") is answered by "opening hours". */
const subjects: readonly [asked: RegExp, subject: string][] = [
  [/몇 ?시|언제|\bwhen\b|what time|how late/i, '영업시간 운영 시간 진료 시간 opening hours open'],
  [/얼마|how much/i, '가격 요금 입장료 price cost fee'],
  [/어디|\bwhere\b/i, '주소 위치 address'],
];

async function findAnswer(
  browser: Browser,
  question: string,
  paragraphs: readonly Paragraph[],
): Promise<string[]> {
  const found = await browser.tools.findInText(question, paragraphs);
  if (found.length > 0 || questionWords(question).length > 1) return found;
  const [, subject] = subjects.find(([asked]) => asked.test(question)) ?? [];
  for (const word of subject?.split(' ') ?? []) {
    const told = await browser.tools.findInText(word, paragraphs);
    if (told.length > 0) return told;
  }
  return [];
}

/** A link that the question names, or else the one whose name fits the question best. */
async function chooseLink(
  browser: Browser,
  question: string,
  links: readonly UiElement[],
): Promise<UiElement | undefined> {
  const asked = new Set(termsIn(question));
  const named = links
    .filter(({ name }) => termsIn(name).length > 0 && termsIn(name).every((term) => asked.has(term)))
    .sort((one, other) => other.name.length - one.name.length);
  if (named[0]) return named[0];
  const names = links.map(({ name }) => ({ text: name, isHeading: false }));
  const [best] = await browser.tools.findInText(question, names);
  return links.find(({ name }) => name === best);
}
