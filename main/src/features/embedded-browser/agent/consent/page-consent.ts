import { isDeepStrictEqual } from 'node:util';
import type { WebContents } from 'electron';
import type { BrowserAct } from '#shared/embedded-browser/browser-tools.ts';
import { pause } from '../../../../core/async/pause.ts';
import { buildSettings } from '../../../../core/build-settings.ts';
import type { AttachFileRequest } from '../../attachments/prepare-attach-files.ts';
import { isSameSite } from '../../same-site.ts';
import { ConsentNeeded } from '../../tool-error.ts';
import { hasUnsavedInput } from '../../unsaved-input.ts';
import type { PageElement } from '../page-session.ts';
import type { ToolCall } from '../tool-call.ts';
import { mayAct } from './acting-words.ts';
import { describeElement } from './describe-element.ts';
import { shorten } from './describe-request.ts';
import { Outgoing } from './outgoing.ts';
import { SocketMessages } from './socket-messages.ts';
import type { Step } from './step.ts';

const LONGEST_FILE_NAME = 80;
/** Pages save a text some time after it was typed. */
const SAVES_TEXT_WITHIN_MS = 2_500;
/**
 * A site learns from each link that is followed there, so a page could have a misled agent spell out what it knows. Errands on
 * sites that the user has neither named nor allowed mostly take fewer steps.
 */
const MOST_CHOICES = 10;

interface PageConsentOptions {
  /** All pages of the browser. */
  pages(): Iterable<Outgoing>;
  /** Called when the page wants to send something about which the user has to be asked. */
  onHeld(): void;
}

/**
 * Whatever the agent does to the world by a web page passes here right before it happens: what it tells a site itself, and what
 * pages send because of it (`outgoing`). Fails with `ConsentNeeded` if the user has to be asked first.
 */
export class PageConsent {
  readonly outgoing: Outgoing;
  readonly #guest: WebContents;
  readonly messages = new SocketMessages();
  /** What the running call has done already. If it needs consent, only the effect waits for that. */
  begun: Step | undefined;
  /** Since the page was loaded. */
  #hasUserTyped = false;
  readonly #typed: string[] = [];
  #typedAt = -Infinity;
  /** On sites that the user has neither named nor allowed. */
  #choices = 0;

  constructor(guest: WebContents, options: PageConsentOptions) {
    this.#guest = guest;
    this.outgoing = new Outgoing(guest, options);
    guest.on('did-navigate', () => {
      this.#hasUserTyped = false;
      this.#typed.length = 0;
    });
  }

  /** The user goes on in the page. */
  noteUse({ isTyping }: { isTyping: boolean }): void {
    this.#hasUserTyped ||= isTyping;
    this.outgoing.end();
  }

  /** Takes what the user has agreed to since an earlier attempt at the call. Without anything, it is another call. */
  receive(allowed: readonly BrowserAct[]): void {
    if (!this.outgoing.release(allowed)) this.begun = undefined;
  }

  /** Needs consent for what the page wants to send and the user was not asked about yet. */
  requireAnswers(): void {
    const act = this.outgoing.question();
    if (act) throw new ConsentNeeded(act);
  }

  /** The same for messages by web sockets, which the page keeps back itself from now on unless the agent has only looked at it. */
  async requireAnswersToMessages(call: ToolCall, { isLooking = false } = {}): Promise<void> {
    const { worlds } = call;
    if (isLooking && this.outgoing.movedAt === undefined) await this.messages.learn(worlds);
    else await this.messages.hold(worlds);
    await this.messages.deliver(worlds);
    for (const message of await this.messages.read(worlds))
      void this.outgoing.mayTell(message).then((maySend) => this.messages.answer(message, maySend));
    this.requireAnswers();
  }

  /** The page may send again by web sockets what the user does there. */
  async letMessagesGo({ worlds }: ToolCall): Promise<void> {
    await this.messages.letGo(worlds, this.outgoing.usedAt);
  }

  /** From now on the page sends because of this step. */
  async beginStep(call: ToolCall, element?: PageElement, more: Partial<Step> = {}): Promise<void> {
    const described = element ? await describeElement(element) : { name: '', label: '' };
    if (element && more.text === undefined) this.#requireChoosing(call, await hostOf(element));
    this.outgoing.hasDraft = await this.#hasDraft();
    this.begun = { ...described, ...more };
    this.outgoing.begin(this.begun);
  }

  #requireChoosing(call: ToolCall, host: string): void {
    if (call.allowed.some((act) => act.kind === 'type' && act.host === host)) return;
    if (this.#choices >= MOST_CHOICES) {
      requireConsent(call, { kind: 'choose', label: host, host });
      this.#choices = 0;
    }
    this.#choices += 1;
  }

  /** Sites can read text while it is typed. The field may be in a frame of another one. */
  async requireTyping(call: ToolCall, element: PageElement, text: string): Promise<void> {
    const host = await hostOf(element);
    requireConsent(call, { kind: 'type', label: host, host });
    this.#typed.push(text);
    this.#typedAt = Date.now();
  }

  /** A page can upload files as soon as it has them. */
  async requireAttaching(
    call: ToolCall,
    element: PageElement,
    files: readonly AttachFileRequest[],
  ): Promise<void> {
    requireConsent(call, {
      kind: 'attach',
      label: files.map(nameOf).join(', '),
      host: await hostOf(element),
    });
  }

  /** Opening a URL may do more than show a page, as a click on a link there would. */
  requireVisit(call: ToolCall, url: string): void {
    if (mayAct(url)) requireConsent(call, { kind: 'visit', label: url, host: new URL(url).host });
  }

  /** The site to which a URL of the agent's redirects could read what the URL contains. Others may act, too. */
  requireRedirect(call: ToolCall, url: string, target: string): void {
    if (isSameSite(url, target)) this.requireVisit(call, target);
    else requireConsent(call, { kind: 'open', label: target, host: new URL(target).host });
  }

  /** The page would take with it what the user has entered there. */
  async requireLeaving(call: ToolCall): Promise<void> {
    const { host } = URL.parse(this.#guest.getURL()) ?? { host: '' };
    if (await this.#hasDraft()) requireConsent(call, { kind: 'leave', label: host, host });
    await this.requireSaving(call);
  }

  /** The same for what the agent has typed and the page has not saved yet. */
  async requireSaving({ signal }: ToolCall): Promise<void> {
    const savesIn = this.#typedAt + SAVES_TEXT_WITHIN_MS - Date.now();
    if (savesIn <= 0) return;
    await pause(savesIn, signal);
    this.requireAnswers();
  }

  async #hasDraft(): Promise<boolean> {
    return this.#hasUserTyped && (await hasUnsavedInput(this.#guest, this.#typed));
  }
}

/** Their addresses are written by a model, and asking another site than the service for a file tells it something. */
function nameOf({ name, url }: AttachFileRequest): string {
  const isOfService = URL.canParse(url) && isSameSite(url, buildSettings().apiBaseUrl);
  const shown = shorten(name, LONGEST_FILE_NAME);
  return isOfService ? shown : `${shown} (${URL.parse(url)?.host ?? ''})`;
}

function requireConsent(call: ToolCall, act: BrowserAct): void {
  if (!call.allowed.some((each) => isDeepStrictEqual(each, act))) throw new ConsentNeeded(act);
}

/** The host of the page, or of the frame if that comes from another site. */
async function hostOf({ session }: PageElement): Promise<string> {
  const { result } = await session.send('Runtime.evaluate', { expression: 'location.href' });
  return new URL(String(result.value)).host;
}
