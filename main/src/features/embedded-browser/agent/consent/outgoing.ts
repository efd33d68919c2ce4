import type { OnBeforeRequestListenerDetails, OnResponseStartedListenerDetails, WebContents } from 'electron';
import type { BrowserAct } from '#shared/embedded-browser/browser-tools.ts';
import { isSameSite } from '../../same-site.ts';
import type { Doing } from '../tool-call.ts';
import { mayAct } from './activation.ts';
import { isAllowed } from './is-allowed.ts';

export type PageRequest = Pick<
  OnBeforeRequestListenerDetails,
  'id' | 'url' | 'method' | 'resourceType' | 'uploadData'
>;
export type PageAnswer = Pick<
  OnResponseStartedListenerDetails,
  'id' | 'url' | 'method' | 'statusCode' | 'responseHeaders'
>;

/** A page that was refused to send something often tries again. Later it may be the user who sends it. */
const REFUSED_FOR_MS = 3_000;
const MAX_USUAL = 1000;
const QUERY = /^\s*(?:(?:query|fragment)\b[^{]*)?\{(?!.*\b(?:mutation|subscription)\b)/s;
/** In bytes, as `{"success":true}` has. */
const MOST_RECEIPT = 16;

interface Held {
  readonly doing: Doing;
  readonly act: BrowserAct;
  readonly answers: ((maySend: boolean) => void)[];
  /** The page opens another one with the request. */
  isLeaving: boolean;
  isRefused: boolean;
}

/** The page whose requests are judged. */
type Page = Pick<WebContents, 'on' | 'stop' | 'isDestroyed'>;

/**
 * Holds back what a page wants to send because of something that the agent did without asking, until the user has
 * agreed. So it does not matter how the page has described its elements.
 *
 * It does not hold back what goes through a web socket that is open already, and what follows after the agent's call:
 * nothing tells these from what pages send all the time by themselves, so that each step on a page with a chat or with
 * live figures would need consent.
 */
export class Outgoing {
  readonly #page: Page;
  /** `getURL()` may already return the next URL while the page is still there. */
  #url = 'about:blank';
  /**
   * Where the page sends something by itself, and whether it never gets more than a receipt, as for statistics. Where it
   * gets data, it may also change them: many sites have a single address for both.
   */
  readonly #usual = new Map<string, boolean>();
  /** What the page has sent because of the agent. */
  readonly #caused = new Set<number>();
  #held: Held | undefined;

  constructor(page: Page) {
    this.#page = page;
    page.on('did-navigate', (_event, url) => {
      this.#url = url;
    });
  }

  /**
   * Resolves when it is clear whether the page may send the request, for which the user may have `allowed` something
   * already. `ask` ends the agent's call with a question.
   */
  async maySend(
    request: PageRequest,
    doing: Doing | undefined,
    allowed: readonly BrowserAct[],
    ask: (act: BrowserAct) => void,
  ): Promise<boolean> {
    const held = this.#held;
    const cause = held?.isRefused ? (doing ?? held.doing) : (held?.doing ?? doing);
    if (cause) this.#caused.add(request.id);
    const act = cause && this.#judge(request, cause);
    if (!act || isAllowed(act, allowed)) return true;
    // Sent without waiting for an answer, so the page does not miss it.
    if ((held?.isRefused && !doing) || request.resourceType === 'ping') return false;
    const isLeaving = request.resourceType === 'mainFrame';
    const { promise, resolve } = Promise.withResolvers<boolean>();
    if (held && !held.isRefused) {
      held.answers.push(resolve);
      held.isLeaving ||= isLeaving;
    } else {
      this.#held = { doing: cause, act, answers: [resolve], isLeaving, isRefused: false };
      ask(act);
    }
    return promise;
  }

  /** Learns from the answers to the page's own requests. */
  noteAnswer(answer: PageAnswer): void {
    if (this.#caused.delete(answer.id) || isRead(answer)) return;
    const place = placeOf(answer.url);
    const isUsual = isReceipt(answer) && this.#usual.get(place) !== false;
    if (this.#usual.has(place) || this.#usual.size < MAX_USUAL) this.#usual.set(place, isUsual);
  }

  /** Lets the page send what was held back, if that is among what the user has agreed to. Returns whether it is. */
  release(allowed: readonly BrowserAct[]): boolean {
    const held = this.#held;
    if (!held || held.isRefused || !isAllowed(held.act, allowed)) {
      this.refuse();
      return false;
    }
    this.#held = undefined;
    for (const answer of held.answers) answer(true);
    return true;
  }

  refuse(): void {
    const held = this.#held;
    if (!held || held.isRefused) return;
    held.isRefused = true;
    // Otherwise an error would take the place of the page.
    if (held.isLeaving && !this.#page.isDestroyed()) this.#page.stop();
    for (const answer of held.answers) answer(false);
    setTimeout(() => {
      if (this.#held === held) this.#held = undefined;
    }, REFUSED_FOR_MS).unref();
  }

  /** The consent that the request needs. */
  #judge(request: PageRequest, { watched, label }: Doing): BrowserAct | undefined {
    const { url, resourceType } = request;
    if (watched === 'nothing' || !/^(http|ws)/.test(url)) return undefined;
    const { host } = new URL(url);
    const isOwnSite = isSameSite(url, this.#url);
    const isPage = resourceType === 'mainFrame';
    const isForm = !isRead(request) && (isPage || resourceType === 'subFrame');
    const isHarmless = isRead(request) || isQuery(request) || this.#usual.get(placeOf(url)) === true;
    const isChange = watched === 'changes' && !isHarmless;
    if (isForm || (isOwnSite && (isChange || mayAct(url))))
      return { kind: 'send', label: label || host, host };
    return isPage && !isOwnSite ? { kind: 'open', label: host, host } : undefined;
  }
}

/** Requests that only read. */
function isRead({ method }: Pick<PageRequest, 'method'>): boolean {
  return /^(GET|HEAD|OPTIONS)$/.test(method);
}

/** Whether it asks by GraphQL for data, and orders no change. */
function isQuery({ uploadData = [] }: PageRequest): boolean {
  try {
    const orders = [JSON.parse(Buffer.concat(uploadData.map(({ bytes }) => bytes)).toString())].flat();
    return orders.length > 0 && orders.every(({ query }) => QUERY.test(query));
  } catch {
    return false;
  }
}

function isReceipt({ statusCode, responseHeaders = {} }: PageAnswer): boolean {
  const length = Object.entries(responseHeaders).find(([name]) => name.toLowerCase() === 'content-length');
  return statusCode === 204 || Number(length?.[1][0] ?? Infinity) <= MOST_RECEIPT;
}

function placeOf(url: string): string {
  return url.replace(/[?#].*/, '');
}
