import { isDeepStrictEqual } from 'node:util';
import type { WebContents } from 'electron';
import type { BrowserAct } from '#shared/embedded-browser/browser-tools.ts';

/** What a page sends at once belongs into one question. */
const GATHERED_FOR_MS = 150;
/** In characters. What is too much to read at once is asked about one after the other. */
const LONGEST_QUESTION = 600;

export type Page = Pick<WebContents, 'on' | 'stop' | 'isDestroyed'>;

export interface Wish {
  readonly kind: 'send' | 'open' | 'leave';
  /** The receiver, or the site that would be left. */
  readonly host: string;
  /** What is sent, or which URL is opened. */
  readonly content: string;
  /** What has caused it, as questions call it. */
  readonly label: string;
  /** The page whose place another one would take. */
  readonly replaces?: Page | undefined;
}

interface Held extends Wish {
  readonly answered: Promise<boolean | undefined>;
  /** Gets undefined if the page has gone before there was an answer. */
  readonly answer: (maySend?: boolean) => void;
  /** The question in which the user was told of it. */
  act?: BrowserAct;
}

/** What waits for the user, and the questions about it. */
export class HeldBack {
  readonly #onHeld: () => void;
  #held: Held[] = [];

  /** `onHeld` is called when there is a `question`. */
  constructor(onHeld: () => void) {
    this.#onHeld = onHeld;
  }

  /** Resolves to the user's answer, or to undefined if the page has gone before there was one. */
  add(wish: Wish): Promise<boolean | undefined> {
    const { promise: answered, resolve: answer } = Promise.withResolvers<boolean | undefined>();
    this.#held.push({ ...wish, answered, answer });
    setTimeout(() => this.#held.some(({ act }) => !act) && this.#onHeld(), GATHERED_FOR_MS).unref();
    return answered;
  }

  async untilAnswered(): Promise<void> {
    await Promise.all(this.#held.map(({ answered }) => answered));
  }

  /** What the user has to be asked next: what is held back at the moment for one host. */
  question(): BrowserAct | undefined {
    const open = this.#held.filter(({ act }) => !act);
    const [first] = open;
    if (!first) return undefined;
    const { kind, host, label } = first;
    const alike = open.filter((each) => each.kind === kind && each.host === host);
    let length = 0;
    const contents = [...new Set(alike.map((each) => each.content))].filter((each, index) => {
      length += each.length;
      return index === 0 || length <= LONGEST_QUESTION;
    });
    const together = alike.filter((each) => contents.includes(each.content));
    const content = contents.join('; ');
    const act: BrowserAct =
      kind === 'send' ? { kind, label: label || host, host, content } : { kind, label: content, host };
    for (const each of together) each.act = act;
    return act;
  }

  /**
   * Lets go what the user was asked about and has agreed to. The rest of what they were asked about is refused. Returns whether
   * they have agreed to something.
   */
  release(allowed: readonly BrowserAct[]): boolean {
    const isAgreed = ({ act }: Held) => allowed.some((each) => isDeepStrictEqual(each, act));
    const agreed = this.#held.filter(isAgreed);
    this.#held = this.#held.filter((each) => !isAgreed(each));
    for (const { answer } of agreed) answer(true);
    this.#refuse(({ act }) => act !== undefined);
    return agreed.length > 0;
  }

  refuseAll(): void {
    this.#refuse(() => true);
  }

  #refuse(isRefused: (held: Held) => boolean): void {
    const refused = this.#held.filter(isRefused);
    this.#held = this.#held.filter((each) => !isRefused(each));
    for (const { answer, replaces } of refused) {
      stop(replaces);
      answer(false);
    }
  }

  /** It has gone with its page. Refusing it would stop the new one. */
  drop(): void {
    for (const { answer } of this.#held.splice(0)) answer();
  }
}

/** Otherwise an error would take the place of the page. */
export function stop(page: Page | undefined): void {
  if (page && !page.isDestroyed()) page.stop();
}
