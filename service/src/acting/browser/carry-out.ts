import type { Act } from '../command/acts.ts';
import type { Wording } from '../command/wording.ts';
import { isClear, readEntries } from '../elements/fields.ts';
import { findNamed, namesControl } from '../elements/find-named.ts';
import { ALIKE, likeness } from '../elements/likeness.ts';
import { isButton, isPressable, isToggle, type UiElement } from '../elements/ui-element.ts';
import type { ProjectFiles } from '../project-files.ts';
import { NotFound, StepFailed } from '../step-failed.ts';
import type { Events } from '../tools.ts';
import type { Browser } from './browser.ts';
import { describeChanges } from './describe-changes.ts';
import { enterAll, fillIn, tick } from './fill-in.ts';
import type { Page } from './page.ts';
import { perform, press, send } from './press.ts';
import { findWords, tellAbout } from './read-page.ts';

export interface BrowserNeeds {
  browser: Browser;
  wording: Wording;
  files: ProjectFiles;
  /** Follow no links in search of an answer. */
  staysOnPage?: boolean;
}

/** Screens to scroll by to reach the start or end of any page. */
const WHOLE_PAGE = 200;

const keys: Record<string, string> = {
  enter: 'Enter',
  return: 'Enter',
  엔터: 'Enter',
  esc: 'Escape',
  escape: 'Escape',
  이스케이프: 'Escape',
  tab: 'Tab',
  탭: 'Tab',
  backspace: 'Backspace',
  pageup: 'PageUp',
  pagedown: 'PageDown',
};

/** Carries out one step in the browser, on the page that it shows at the moment. */
export async function* carryOut(needs: BrowserNeeds, act: Act): Events<void> {
  const { browser, wording } = needs;
  const { texts } = browser.tools;
  const what = 'what' in act ? wording.restore(act.what) : '';
  switch (act.kind) {
    case 'open':
      return yield* open(browser, what);
    case 'back': {
      const page = yield* browser.run('browser_go_back', {});
      return browser.tools.reportDone(texts.wentBack(nameOf(page)));
    }
    case 'press':
      return yield* press(browser, what);
    case 'do':
      if (
        /^(?:reload|refresh|새로고침)$/i.test(act.verb) &&
        /^(?:(?:it|this|the page|페이지)(?:를)?)?$/i.test(what)
      )
        return yield* open(browser, (yield* browser.look()).url);
      return yield* perform(browser, act.verb, act.what, wording);
    case 'undo':
      return yield* press(browser, 'undo');
    case 'save':
      return yield* press(browser, 'save');
    case 'key': {
      const key = keys[what.toLowerCase().replace(/\s/g, '')] ?? what;
      const before = yield* browser.look();
      yield* browser.run('browser_press_key', { key }, key);
      return browser.tools.reportDone(describeChanges(browser, texts.pressedKey(key), before));
    }
    case 'send': {
      // "성함 김민아로 보내 줘" ("send it with the name Mina Kim") also says what to fill in.
      const entries = readEntries(act.what, wording, (yield* browser.look()).elements) ?? [];
      const isContent = entries.some(({ field }) => field);
      if (isContent) yield* enterAll(browser, entries);
      return yield* send(browser, isContent ? '' : what);
    }
    case 'tick': {
      const entries = readEntries(act.what, wording, (yield* browser.look()).elements) ?? [];
      if (act.isOn && entries.length > 1) return yield* enterAll(browser, entries);
      const isOn = (element: UiElement) => isToggle(element) || /^(?:radio|button)$/.test(element.role);
      const found = yield* browser.waitFor((elements) => findNamed(what, elements, isOn));
      if (!found) throw new NotFound(texts.noSuchControl(what));
      return yield* tick(browser, found.element, act.isOn);
    }
    case 'fill':
    case 'choose':
      return yield* fillIn(browser, act.what, wording, act.kind === 'choose');
    case 'attach':
      return yield* attach(needs, what, act.field && wording.restore(act.field));
    case 'scroll': {
      const isWhole = act.to === 'top' || act.to === 'bottom';
      const direction = act.to === 'up' || act.to === 'top' ? 'up' : 'down';
      yield* browser.run('browser_scroll', { direction, pages: isWhole ? WHOLE_PAGE : 1 });
      return browser.tools.reportDone(texts.scrolled);
    }
    case 'search':
      return yield* search(browser, what);
    case 'find': {
      // "Find a room for two" fills in a form if the page has fitting fields, and searches the text otherwise.
      const { elements } = yield* browser.look();
      const entries = readEntries(act.what, wording, elements) ?? [];
      const isForm = entries.length > 1 && isClear(entries);
      return yield* isForm ? perform(browser, 'search', act.what, wording) : findWords(browser, what);
    }
    case 'show': {
      const { elements } = yield* browser.look();
      return yield* findNamed(what, elements, isPressable) ? press(browser, what) : tellAbout(browser, what);
    }
    case 'tell':
    case 'look':
      return yield* tellAbout(browser, what, needs.staysOnPage);
    case 'unknown': {
      // Without a verb, the words may be the name of a button or the content of fields.
      const { elements } = yield* browser.look();
      if (namesControl(what, elements)) return yield* press(browser, what);
      const entries = readEntries(act.what, wording, elements);
      if (!entries) throw new NotFound(texts.notUnderstood);
      return yield* enterAll(browser, entries);
    }
  }
}

const nameOf = ({ title, url }: Page) => title || url;

async function* open(browser: Browser, what: string): Events<void> {
  const isAddress = /^https?:\/\/|^[\w-]+(\.[\w-]+)+/i.test(what);
  if (!isAddress) return yield* press(browser, what);
  const url = /^https?:/i.test(what) ? what : `https://${what}`;
  const page = yield* browser.run('browser_navigate', { url }, URL.canParse(url) ? new URL(url).host : url);
  browser.tools.reportDone(browser.tools.texts.opened(nameOf(page)));
}

async function* search(browser: Browser, words: string): Events<void> {
  const { texts } = browser.tools;
  const { elements } = yield* browser.look();
  const takesWords = ({ role, ref }: UiElement) =>
    ref !== undefined && /^(?:searchbox|textbox|combobox)$/.test(role);
  const box =
    elements.find((element) => element.role === 'searchbox') ??
    findNamed('search', elements, takesWords)?.element;
  if (!box) return yield* findWords(browser, words);
  const before = browser.page;
  yield* browser.runOn('browser_type', box, { text: words, submit: true }, words);
  browser.tools.reportDone(describeChanges(browser, texts.searched(words), before));
}

/** Usual names of buttons that attach files, for when the user names none. */
const attachButtons = ['attachment', 'choose file', 'upload', 'file', '첨부', '파일 선택'];

async function* attach({ browser, files }: BrowserNeeds, words: string, place?: string): Events<void> {
  const { texts } = browser.tools;
  const field = place && /^(?:form|page|it|양식|페이지)$/i.test(place) ? undefined : place;
  const documents = yield* browser.tools.findFiles(words, files);
  const [document] = documents;
  if (!document) throw new StepFailed(texts.noSuchFile(words));
  if (documents.length > 1)
    throw new StepFailed(texts.severalFiles(documents.map(({ filename }) => filename)));
  const find = (elements: readonly UiElement[]) => {
    const named = [field ?? [], attachButtons]
      .flat()
      .map((name) => findNamed(name, elements, isPressable)?.element);
    // "Attach the GW-200 test report" also names the button "Test report". One word like "Report" would not be enough.
    const isMeant = (element: UiElement) =>
      isButton(element) && /\S\s\S/.test(element.name) && likeness(element.name, words) >= ALIKE;
    return named.find(Boolean) ?? elements.find(isMeant);
  };
  const button = yield* browser.waitFor(find);
  if (!button) throw new StepFailed(field ? texts.noSuchField(field) : texts.whichField);
  const link = await files.linkTo(document);
  if (!link.url.startsWith('https:')) throw new StepFailed(texts.needsHttps);
  yield* browser.runOn('browser_attach_files', button, { files: [link] }, document.filename);
  browser.tools.reportDone(texts.attached([document.filename]));
}
