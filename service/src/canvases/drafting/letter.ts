import type { Block } from '../../processing/markup-blocks.ts';
import { koreanMessage, orderedStatement } from './dictated.ts';

/** What a request says about a letter. */
export interface Letter {
  recipient: string;
  purpose: string;
  isKorean: boolean;
  /** Whether it answers another letter, which it doesn't quote. */
  isReply?: boolean;
  /** Whether it is sent to a phone, where it says its purpose and nothing else. */
  isMessage?: boolean;
}

const english =
  /\b(?:[Ll]etter|[Ee]-?mail|[Mm]ail|[Nn]ote)\b(?: to (?<recipient>(?:the|my|our|all|an?)\b.*?|[A-Z].*?|[a-z]+(?= (?:that|which|about|regarding|\w+ing)\b)))?(?: (?<way>that|which|to|about|on|regarding|for|\w+ing)\b(?<what>.*))?$/;
const korean =
  /^(?:(?<recipient>.+?)(?:에게|께|한테) ?(?:보낼 |보내는 |쓸 |드릴 )?)?(?<what>.*?) ?(?:편지|이?메일|통지서|통보서|서한|요청서)(?:을|를)?$/;

const reply = /^(?:an? )?(?:[a-z]+ )?(?:reply|answer|response) to\b|(?:답장|회신|답신)(?:을|를)?$/i;

function readReply(order: string): Letter {
  const isKorean = /\p{Script=Hangul}/u.test(order);
  const said = orderedStatement(order);
  const thanks = isKorean ? '보내 주신 글 잘 받았습니다.' : 'Thank you for your letter.';
  return { recipient: '', purpose: said ? `${thanks} ${said}` : thanks, isKorean, isReply: true };
}

const koreanMessageOrder =
  /^(?:(?<recipient>.+?)(?:에게|께|한테) )?(?<what>.+[다라자냐](?:고|는)) (?:내용(?:의|으로) )?(?:문자|메시지|카톡)(?: ?메시지)?(?:[을를]|로)?(?: (?:좀|하나|보내게|보낼 (?:내용|말)))?$/;
const englishMessageOrder = /\b(?:text )?message(?: to (?<recipient>.+?))? (?:that|saying|to say)\b/i;

/** A message that the request dictates; any other is written as a letter is. */
function readMessage(order: string): Letter | undefined {
  const korean = koreanMessageOrder.exec(order)?.groups;
  const { recipient = '' } = korean ?? englishMessageOrder.exec(order)?.groups ?? {};
  const purpose = korean
    ? koreanMessage(korean.what ?? '')
    : englishMessageOrder.test(order) && orderedStatement(order);
  return purpose ? { recipient, purpose, isKorean: !!korean, isMessage: true } : undefined;
}

/** Reads a request for a letter. Returns undefined for any other text. */
export function readLetter(order: string): Letter | undefined {
  const text = order.trim().replace(/[.!?]+$/, '');
  if (reply.test(text)) return readReply(text);
  const message = readMessage(text);
  if (message) return message;
  const said = orderedStatement(text);
  const { recipient = '', what = '' } = korean.exec(text)?.groups ?? {};
  if (korean.test(text)) return { recipient, purpose: said ?? koreanPurpose(what.trim()), isKorean: true };
  const groups = english.exec(text)?.groups;
  if (!groups) return undefined;
  const { way = '', what: rest = '' } = groups;
  return {
    recipient: groups.recipient?.replace(/^(the|my|our) /i, '') ?? '',
    purpose: said ?? englishPurpose(way.toLowerCase(), rest.trim()),
    isKorean: false,
  };
}

function englishPurpose(way: string, what: string): string {
  if (way === 'that' || way === 'which') return `With this letter I ${what.replace(/^\S+/, infinitive)}.`;
  if (way === 'to') return `With this letter I ${what}.`;
  if (way.endsWith('ing') && way !== 'regarding') return `With this letter I ${ofGerund(way)} ${what}.`;
  return what ? `I am writing to you about ${what}.` : 'I am writing to you about the following.';
}

/** Turns "ends" into "end", and "applies" into "apply". */
function infinitive(verb: string): string {
  return verb
    .replace(/ies$/, 'y')
    .replace(/(?<=ss|sh|ch|x)es$/, '')
    .replace(/(?<!s)s$/, '');
}

/** Turns "asking" into "ask", "cancelling" into "cancel", and "inviting" into "invite". */
function ofGerund(gerund: string): string {
  const stem = gerund.slice(0, -3);
  if (/(ll|pp|tt|mm)$/.test(stem)) return stem.slice(0, -1);
  return /(at|it|i[sz]|os|lin|k?iv|ak|uc|quir)$/.test(stem) ? `${stem}e` : stem;
}

function koreanPurpose(what: string): string {
  if (!what) return '아래와 같이 알려 드립니다.';
  if (/에 (대한|관한|대해|관해)$/.test(what)) return `${what.replace(/..$/, '대해')} 말씀드리고자 합니다.`;
  return what.endsWith('는') ? `${what.slice(0, -1)}고자 합니다.` : `${what} 건으로 연락드립니다.`;
}

export interface Quoted {
  text: string;
  /** The name of the document. */
  name: string;
}

/** Drafts a letter with its purpose, and with what the documents say about that. */
export function writeLetter(letter: Letter, quotes: readonly Quoted[], namedDocument?: string): Block[] {
  const { recipient, isKorean, isMessage } = letter;
  if (isMessage) return [{ kind: 'paragraph', text: letter.purpose }];
  const purpose = withName(letter, namedDocument);
  const facts = quotes.map(({ text, name }) => `"${text}" (${name})`);
  const lines = isKorean
    ? [
        `${recipient || '담당자님'}께`,
        purpose,
        ...(facts.length > 0 ? ['관련 문서에는 이렇게 적혀 있습니다.', ...facts] : []),
        '감사합니다.',
        '[날짜]',
        '[이름]',
      ]
    : [
        '[Date]',
        recipient ? `Dear ${recipient},` : 'Dear Sir or Madam,',
        purpose,
        ...(facts.length > 0 ? ['The documents say about this:', ...facts] : []),
        'Yours sincerely,',
        '[Name]',
      ];
  return lines.map((text) => ({ kind: 'paragraph', text }));
}

/** Adds the name of the document to "this agreement", since the recipient can't know which one is meant. */
function withName({ purpose }: Letter, name?: string): string {
  if (!name) return purpose;
  return purpose
    .replace(/이 (계약서?|문서|약관|규정)/, `$&(${name})`)
    .replace(/\bthis (agreement|contract|document|lease|policy|order)\b/i, `$& (${name})`);
}
