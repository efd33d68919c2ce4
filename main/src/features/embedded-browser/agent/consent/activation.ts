import { isHarmlessLabel } from '#shared/acting/harmless-labels.ts';
import { isSameSite } from '../../same-site.ts';

/** What a click on an element, or Enter in it, does by itself. Scripts of the page may do more. */
export type Activation =
  /** `isHere`: it leads to a part of the same page. */
  | { type: 'link'; url: string; isHere: boolean }
  /** `isQuery`: it only sends what people look for, and nothing about themselves. */
  | { type: 'form'; url: string; method: string; isScripted: boolean; isSearch: boolean; isQuery: boolean }
  | { type: 'text'; isSearch: boolean }
  | { type: 'choice' | 'disclosure' }
  /** Only a script can know. `isInner`: the element is a part of the button that is pressed with it. */
  | { type: 'script'; isInner: boolean };

/** The element as the accessibility tree describes it. */
export interface NamedRole {
  role: string;
  name: string;
  /** It opens and closes a part of the page, or a menu. */
  isOpener: boolean;
}

/**
 * - `follow`: only opens the URL.
 * - `look-up`: sends a search to the site of the page.
 * - `stay`: changes nothing outside of the page, as far as the page says.
 * - `unknown`: may do anything.
 */
export type Effect = 'follow' | 'look-up' | 'stay' | 'unknown';

/** Roles that choose a value or show a part of the page. A `switch` has its effect at once. */
const staying = new Set([
  ...['checkbox', 'radio', 'option', 'listbox', 'menuitemcheckbox', 'menuitemradio', 'slider', 'spinbutton'],
  ...['tab', 'treeitem', 'textbox', 'searchbox', 'combobox'],
]);

/**
 * Some sites act on a mere link or search. These words only add questions: without them an element is judged by what
 * it is.
 */
const actingName = new RegExp(
  [
    String.raw`^(buy|purchase|order now|check ?out|pay|confirm|send|subscribe|(book|reserve|register)( now)?$)\b`,
    String.raw`^(delete|remove|discard|cancel|erase|unsubscribe|unfollow|log ?out|sign ?out)\b`,
    '(구매|결제|주문|예매|예약|신청|송금|이체|삭제|탈퇴|해지|취소|로그아웃|보내기|제출|확인)(하기)?$',
  ].join('|'),
  'i',
);
const actingPart =
  /^(buy|purchase|pay|checkout|order-?now|(one|1)-?click|delete|remove|destroy|confirm|cancel|unsubscribe|(log|sign)-?out)(\.(php|jspx?|aspx?|do|html?|cgi))?$/i;
/** Parameters whose value may name an act. */
const actParameter = /^(act|action|do|cmd|command|op|mode|task|_?method)$/i;
/** Sites add these to URLs that change something, so that no other site can make up such a URL. */
const secretParameter = /^(_?(csrf|xsrf).*|authenticity_token|_?wpnonce|nonce|sesskey|form_?key)$/i;

export function effectOf(activation: Activation, node: NamedRole, pageUrl: string, isEnter = false): Effect {
  const staysByRole = node.isOpener || staying.has(node.role);
  switch (activation.type) {
    case 'link':
      if (node.role === 'button' || mayAct(activation.url, node.name)) return 'unknown';
      // Opens a menu, or a part of the page that only a script can show.
      return node.isOpener || (activation.isHere && staysByRole) ? 'stay' : 'follow';
    case 'form':
      if (activation.method === 'dialog') return 'stay';
      return isLookUp(activation, pageUrl) && !mayAct(activation.url, node.name) ? 'look-up' : 'unknown';
    case 'text':
      if (!isEnter) return 'stay';
      if (activation.isSearch) return 'look-up';
      // Chooses a suggestion. In other fields Enter may send a message.
      return node.role === 'combobox' && node.isOpener ? 'stay' : 'unknown';
    case 'choice':
      return node.role === 'switch' ? 'unknown' : 'stay';
    case 'disclosure':
      return 'stay';
    case 'script':
      if (activation.isInner) return 'unknown';
      // What the page sends because of it still needs consent.
      return staysByRole || (isHarmlessLabel(node.name) && !actingName.test(node.name)) ? 'stay' : 'unknown';
  }
}

function isLookUp(form: Extract<Activation, { type: 'form' }>, pageUrl: string): boolean {
  const { url, method, isScripted, isSearch, isQuery } = form;
  return method === 'get' && isQuery && (isSearch || !isScripted) && isSameSite(url, pageUrl);
}

/** Whether the URL, or the name of the element that leads there, sounds as if more happened than a look-up. */
export function mayAct(url: string, name = ''): boolean {
  const { pathname, searchParams } = new URL(url);
  const acts = [...searchParams].filter(([key]) => actParameter.test(key)).map(([, value]) => value);
  const parts = [...pathname.split('/'), ...searchParams.keys(), ...acts];
  return actingName.test(name) || parts.some((part) => actingPart.test(part) || secretParameter.test(part));
}

/**
 * Returns the `Activation` of the element. Reads properties by their prototypes, since a form's fields can hide those of
 * the form by their names.
 */
export const ACTIVATION = `function (isEnter) {
  const read = (type, name, node) => Object.getOwnPropertyDescriptor(type.prototype, name).get.call(node);
  const attributeOf = (node, name) => Element.prototype.getAttribute.call(node, name);
  const is = (node, selector) => Element.prototype.matches.call(node, selector);
  const baseUrl = read(Node, 'baseURI', document);
  const above = (node) =>
    (node instanceof Element && read(Element, 'assignedSlot', node)) ||
    read(Node, 'parentNode', node) ||
    (node instanceof ShadowRoot ? node.host : null);
  const personal = /textarea|name\\b|mail|tel|phone|mobile|address|street|postal|bday|cc-|card/i;
  const around = [];
  for (let node = this; node; node = above(node)) if (node instanceof Element) around.push(node);

  const pressed = around.find((node) =>
    is(node, ':any-link, button, input, select, textarea, summary') || (is(node, 'label') && node.control));
  const control = pressed?.control ?? pressed;
  const isInner = pressed !== undefined && pressed !== this;
  if (!control) return this.isContentEditable ? { type: 'text', isSearch: false } : { type: 'script', isInner };

  if (is(control, ':any-link')) {
    // Links in drawings have an object there.
    const url = URL.parse(control.href.baseVal ?? control.href, baseUrl);
    const isHere = url?.hash !== '' && url?.href.split('#')[0] === location.href.split('#')[0];
    const part = isHere && decodeURIComponent(url.hash.slice(1));
    // With a slash, it is the name of a page that a script shows.
    const isEmpty = isHere && !/^(top$|!?\\/)/.test(part) && !Document.prototype.getElementById.call(document, part) &&
      Document.prototype.getElementsByName.call(document, part).length === 0;
    const isPage = /^https?:$/.test(url?.protocol) && !isEmpty && !/^#?$/.test(attributeOf(control, 'href')?.trim());
    return isPage ? { type: 'link', url: url.href, isHere } : { type: 'script', isInner };
  }

  const isSearching = (node) => node.type === 'search' || node.closest('search, [role=search]') !== null;
  const { form, type } = control;
  const sends = (node) => /^(submit|image)$/.test(node.type);
  const isButton = /^(submit|image|button|reset)$/.test(type);
  if (form && (sends(control) || (isEnter && !isButton && is(control, 'input')))) {
    // Enter in a field presses the first button that sends the form.
    const submitter = sends(control)
      ? control
      : [...control.getRootNode().querySelectorAll('button, input')].find((node) => node.form === form && sends(node));
    const setting = (name) => (submitter && attributeOf(submitter, 'form' + name)) ?? attributeOf(form, name);
    const method = (setting('method') ?? 'get').toLowerCase();
    const sent = [...read(HTMLFormElement, 'elements', form)].filter((node) => !is(node, ':disabled, fieldset, output'));
    const isSearch = sent.some(isSearching);
    const url = new URL(setting('action') || location.href, baseUrl);
    // What the page itself adds may say what the form is for.
    for (const { type, name, value } of [...sent.filter(({ type }) => type === 'hidden'), submitter ?? {}])
      if (name) url.searchParams.append(name, value);
    const isPersonal = (node) =>
      /^(email|tel|password|file|url)$/.test(node.type) ||
      (!isSearch && personal.test([node.type, attributeOf(node, 'autocomplete'), node.name].join(' ')));
    return {
      type: 'form',
      url: url.href,
      method: /^(post|dialog)$/.test(method) ? method : 'get',
      isScripted: setting('action') === null && setting('method') === null,
      isSearch,
      isQuery: sent.some((node) => !/^(hidden|submit|image|button|reset)$/.test(node.type)) && !sent.some(isPersonal),
    };
  }
  if (is(control, 'summary')) return { type: 'disclosure' };
  if (isButton) return { type: 'script', isInner };
  if (/^(select-one|select-multiple|checkbox|radio|range|color|file|date|datetime-local|month|week|time)$/.test(type))
    return { type: 'choice' };
  return { type: 'text', isSearch: isSearching(control) };
}`;

/** Opens the URL as a click on the link does, but without the scripts that the page runs for its links. */
export const FOLLOW = `function (url) {
  const link = this.closest(':any-link');
  const copy = Document.prototype.createElement.call(document, 'a');
  copy.href = url;
  for (const name of ['target', 'rel', 'referrerpolicy', 'download'])
    if (link?.hasAttribute(name)) copy.setAttribute(name, link.getAttribute(name));
  copy.click();
}`;
