import type { BrowserAct } from '#shared/embedded-browser/browser-tools.ts';
import { buildSettings } from '../../../../core/build-settings.ts';
import type { AttachFileRequest } from '../../attachments/prepare-attach-files.ts';
import { isSameSite } from '../../same-site.ts';
import { ConsentNeeded } from '../../tool-error.ts';
import { callOn } from '../element-calls.ts';
import type { PageElements } from '../page-elements.ts';
import type { PageElement, PageSession } from '../page-session.ts';
import type { ToolCall, Watched } from '../tool-call.ts';
import { ACTIVATION, type Activation, type Effect, effectOf, mayAct, type NamedRole } from './activation.ts';
import { isAllowed, withoutTime } from './is-allowed.ts';

const MAX_NAME = 80;

/** Needs consent if a URL of the agent's redirects to another site, which could read what the URL contains. */
export function askToFollow(call: ToolCall, url: string, target: string): void {
  const { host } = new URL(target);
  if (!isSameSite(url, target)) requireConsent(call, { kind: 'open', label: '', host });
}

/** Needs consent if opening the URL may do more than show a page, as a click on a link there would. */
export function askToVisit(call: ToolCall, url: string): void {
  if (mayAct(url)) requireConsent(call, { kind: 'visit', label: shorten(url), host: new URL(url).host });
}

const watchedFor: Record<Exclude<Effect, 'follow'>, Watched> = {
  'look-up': 'forms',
  stay: 'changes',
  // The user has agreed.
  unknown: 'nothing',
};

/**
 * Needs consent unless it is known that a click on the element, or Enter in it, is harmless. Returns the URL of a link that
 * only has to be followed.
 */
export async function askToActivate(
  call: ToolCall,
  elements: PageElements,
  element: PageElement,
  kind: 'press' | 'enter',
): Promise<string | undefined> {
  const isEnter = kind === 'enter';
  const { activation, node, pageUrl, host } = await look(element, isEnter);
  const label = await labelOf(element, node.name);
  const effect = activation ? effectOf(activation, { ...node, name: label }, pageUrl, isEnter) : 'unknown';
  if (effect === 'unknown') {
    const isSentAway = activation?.type === 'form' && !isSameSite(activation.url, pageUrl);
    const target = isSentAway && new URL(activation.url).host;
    const act = { kind, label, host, element: elements.toNumber(element) };
    requireConsent(call, target ? { ...act, target } : act);
  }
  call.doing = effect === 'follow' ? undefined : { watched: watchedFor[effect], label: node.name };
  return effect === 'follow' && activation?.type === 'link' ? activation.url : undefined;
}

/** Needs consent unless it is known that the key is harmless in the focused element. Returns the URL of a link to follow. */
export async function askToPressKey(
  call: ToolCall,
  elements: PageElements,
  focused: PageElement,
  key: string,
): Promise<string | undefined> {
  if (key === 'Enter') return askToActivate(call, elements, focused, 'enter');
  const { activation, node, host } = await look(focused);
  // Some sites delete what is selected.
  if (key === 'Backspace' && activation?.type !== 'text')
    requireConsent(call, { kind: 'erase', label: node.name, host, element: elements.toNumber(focused) });
  // Arrows choose other values.
  call.doing = { watched: activation?.type === 'text' ? 'forms' : 'changes', label: node.name };
  return undefined;
}

/** Needs consent for the site of the field, which may be in a frame. Sites can read text while it is typed. */
export async function askToType(call: ToolCall, element: PageElement): Promise<void> {
  const { activation, node, host } = await look(element);
  requireConsent(call, { kind: 'type', label: '', host });
  call.doing = { watched: activation?.type === 'text' ? 'forms' : 'changes', label: node.name };
}

/** Needs consent for the files, since a page can upload them as soon as it has them. */
export async function askToAttach(
  call: ToolCall,
  element: PageElement,
  files: readonly AttachFileRequest[],
): Promise<void> {
  const { node, host } = await look(element);
  requireConsent(call, { kind: 'attach', label: files.map(nameOf).join(', '), host });
  // Until the files are in their field: the element that is pressed for it may be another one.
  call.doing = { watched: 'changes', label: node.name };
}

/** Their addresses are written by a model, and asking another site than the service for a file tells it something. */
function nameOf({ name, url }: AttachFileRequest): string {
  const isOfService = URL.canParse(url) && isSameSite(url, buildSettings().apiBaseUrl);
  return isOfService ? shorten(name) : `${shorten(name)} (${URL.parse(url)?.host ?? ''})`;
}

async function look(element: PageElement, isEnter = false) {
  const node = await describe(element);
  // Undefined if a page makes the function fail.
  const activation = (await callOn(element, ACTIVATION, isEnter)) as Activation | undefined;
  const pageUrl = await urlOf(element.session);
  return { activation, node, pageUrl, host: new URL(pageUrl).host };
}

/** The name for screen readers, and the text that is seen, if a page tells its users something else. */
async function labelOf(element: PageElement, name: string): Promise<string> {
  const seen = toLine(await callOn(element, 'function () { return this.options ? "" : this.innerText; }'));
  const letters = (text: string) =>
    withoutTime(text)
      .toLowerCase()
      .replace(/[^\p{L}\p{N}]/gu, '');
  return letters(name).includes(letters(seen)) ? name : shorten(`${seen} (${name})`);
}

function toLine(text: unknown): string {
  return String(text ?? '')
    .replace(/\s+/g, ' ')
    .trim();
}

function shorten(name: string): string {
  return name.length > MAX_NAME ? `${name.slice(0, MAX_NAME)}…` : name;
}

function requireConsent(call: ToolCall, act: BrowserAct): void {
  const named = { ...act, label: act.label || act.host };
  if (!isAllowed(named, call.allowed)) throw new ConsentNeeded(named);
}

/** The URL of the page, or of the frame if that comes from another site. */
async function urlOf(session: PageSession): Promise<string> {
  const { result } = await session.send('Runtime.evaluate', { expression: 'location.href' });
  return String(result.value);
}

/** Reads the element from the accessibility tree, which the agent's snapshots show, too. */
async function describe({ session, backendNodeId }: PageElement): Promise<NamedRole> {
  // Without it, Chromium crashes when a frame of the page loads another document afterwards.
  await session.send('Accessibility.enable');
  const { nodes } = await session.send('Accessibility.getPartialAXTree', {
    backendNodeId,
    fetchRelatives: false,
  });
  const [node] = nodes;
  const stateOf = (property: string) => node?.properties?.find(({ name }) => name === property)?.value.value;
  return {
    role: String(node?.role?.value ?? ''),
    name: shorten(toLine(node?.name?.value)),
    isOpener: stateOf('expanded') !== undefined || ![undefined, 'false'].includes(stateOf('hasPopup')),
  };
}
