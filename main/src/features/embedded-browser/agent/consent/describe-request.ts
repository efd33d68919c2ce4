import { wordsIn } from './acting-words.ts';
import { contentOf, isUnreadable, type SentRequest, valuesOf } from './request-content.ts';

/** In characters. Each value is cut by itself, so that a long one hides none of the others. */
const LONGEST_VALUE = 60;
const MOST_SHOWN = 300;
/** What nobody should read over the user's shoulder. */
const SECRET =
  /pass(w|code|phrase|key)|\bpass\b|secret|token|csrf|nonce|\bsession(id)?\b|\bpin\b|cvc|\bcard/i;
/** These say how programs talk to each other, and nothing of what they want. */
const FORM = /^(jsonrpc|version|sha256Hash)$/;
/** Whom and how much it is about comes first. */
const FOREMOST =
  /^(method|operationName|to|receiver|recipients?|payee|iban|account|e?mail|address|amount|sum|total|price|quantity|count)$/i;
/** These parts of an address only say how a site is built. */
const BUILDING = /^(api|rest|(json)?rpc|ajax|graphql|gql|json|internal|public|v\d+(\.\d+)?)$/i;

/** What is sent, in a few words: `orders/7 – amount: 1, delivery date: 3 May`. */
export function describeRequest(request: SentRequest): string {
  const { pathname, searchParams } = new URL(request.url);
  const parts = pathname.split('/').filter((part) => part && !BUILDING.test(part) && !isUnreadable(part));
  const place = [request.method === 'DELETE' ? 'DELETE' : '', parts.map(readable).join('/')];
  const texts = [
    place.filter(Boolean).join(' '),
    describeValues([...searchParams, ...valuesOf(contentOf(request))]),
  ];
  return shorten(texts.filter(Boolean).join(' – '), MOST_SHOWN);
}

/** The same for what goes to no address of its own. */
export function describeText(text: string): string {
  const content = contentOf({ uploadData: [{ bytes: Buffer.from(text) }] });
  const values = typeof content === 'object' ? describeValues(valuesOf(content)) : '';
  return shorten(values || text, MOST_SHOWN);
}

function describeValues(all: [name: string, value: unknown][]): string {
  const values = all
    .filter(([name, value]) => value !== '' && !SECRET.test(wordsIn(name).join(' ')) && !FORM.test(name))
    .filter(([name, value]) => FOREMOST.test(name) || !isUnreadable(String(value)))
    .map(([name, value]) => ({ name, text: describeValue(name, String(value)) }))
    .sort((one, other) => Number(FOREMOST.test(other.name)) - Number(FOREMOST.test(one.name)));
  return values.map(({ text }) => text).join(', ');
}

function describeValue(name: string, value: string): string {
  // Only what a mutation of GraphQL does, without its name, which may be any.
  const text = value
    .replace(/^\s*mutation\b[^{]*\{(.*)\}\s*$/s, '$1')
    .replace(/\s+/g, ' ')
    .trim();
  const words = name
    .replace(/(?<=\p{Ll})(?=\p{Lu})|[_-]+/gu, ' ')
    .trim()
    .toLowerCase();
  const isNamed = words !== '' && !/^\d+$/.test(words) && text === value.trim();
  return (isNamed ? `${words}: ` : '') + shorten(text, LONGEST_VALUE);
}

export function shorten(text: string, length: number): string {
  return text.length > length ? `${text.slice(0, length)}…` : text;
}

function readable(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
