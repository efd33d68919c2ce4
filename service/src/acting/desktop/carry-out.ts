import type { Act } from '../command/acts.ts';
import { isApplication } from '../command/app-names.ts';
import { withoutParticle } from '../command/particles.ts';
import { type PlacedWords, splitPlace } from '../command/place.ts';
import { QUOTE, type Wording } from '../command/wording.ts';
import { findNamed, namesControl } from '../elements/find-named.ts';
import { ALIKE, likeness } from '../elements/likeness.ts';
import { isWritable } from '../elements/ui-element.ts';
import { NotFound, StepFailed } from '../step-failed.ts';
import type { Events } from '../tools.ts';
import { calculate, readCalculation } from './calculate.ts';
import { tick } from './click.ts';
import { close } from './close.ts';
import type { Desktop } from './desktop.ts';
import { fillIn } from './fill-in.ts';
import { perform, press } from './press.ts';
import { describeWindow } from './read-window.ts';
import { save } from './save.ts';
import { undo } from './undo.ts';

export interface DesktopNeeds {
  desktop: Desktop;
  wording: Wording;
  guessedApp?: string;
}

/** "꺼 줘" ("turn it off") closes an application, too. */
const isClosing = (act: Act) =>
  (act.kind === 'do' && /^(?:close|quit|exit|닫기|종료|끝내기)$/i.test(act.verb)) ||
  (act.kind === 'tick' && !act.isOn);

/** Words for the application that is used at the moment. */
const currentApp =
  /^(?:it|that|this|(?:(?:the|that|this) )?(?:app|application|program|window)|(?:이|그) ?(?:앱|창)|앱|창|이거|그거|이제)?$/i;

/** Words for what is written in it. */
const currentText =
  /^(?:(?:the|that|this|my) )?(?:document|file|text|note|list|page|end|top|bottom)$|^(?:문서|파일|글|메모|목록|페이지|끝|맨 ?위|맨 ?아래|밑|아래|위)$/i;

/**
 * Whether the words name neither the application that is used nor anything in its window: "'Milk' in Sketchbook". That
 * must be another application, even if nobody knows it. Only beside a quotation or with a capital letter, since an
 * unquoted text may end in the same way: "the plumber comes on Friday".
 */
async function* isUnknownPlace(
  desktop: Desktop,
  { rest, name }: PlacedWords,
  wording: Wording,
): Events<boolean> {
  const isPlain = new RegExp(`^${QUOTE}\\S*(?: \\S+)?$`, 'u').test(rest) || /^[A-Z][\w+-]*$/.test(name);
  const said = withoutParticle(wording.restore(name));
  const isHere = () => [currentApp, currentText].some((known) => known.test(said)) || desktop.isUsing(said);
  if (!isPlain || isHere()) return false;
  const { elements, title } = yield* desktop.current();
  const isShown = findNamed(said, elements, () => true) !== undefined || likeness(said, title) >= ALIKE;
  return !isShown && !isHere();
}

/** Carries out one step in the window that the agent uses at the moment. */
export async function* carryOut({ desktop, wording, guessedApp }: DesktopNeeds, act: Act): Events<void> {
  const { texts } = desktop.tools;
  if (act.kind === 'open') {
    const { app } = yield* desktop.open(wording.restore(act.what));
    return desktop.tools.reportDone(texts.openedApp(app));
  }
  // "Write 'Hello' in the editor" names the application without a step to open it.
  let what = 'what' in act ? act.what : '';
  const place = splitPlace(what);
  const isElsewhere =
    place &&
    (isApplication(wording.restore(place.name)) ||
      (!desktop.hasApp && act.kind === 'fill') ||
      (yield* isUnknownPlace(desktop, place, wording)));
  if (place && isElsewhere) {
    what = place.rest;
    yield* desktop.open(wording.restore(place.name));
  }
  // "Close the calculator" must not click "Close" in the window of another application.
  const named = withoutParticle(wording.restore(what));
  const isThis = desktop.hasApp && (desktop.isUsing(named) || currentApp.test(named));
  if (isClosing(act) && (isThis || isApplication(named) || named === guessedApp)) {
    if (!isThis) yield* desktop.open(named);
    return yield* close(desktop);
  }
  const words = wording.restore(what);
  // Text for a window without fields can be a calculation, too.
  const canCalculate =
    /^(?:do|tell|unknown)$/.test(act.kind) ||
    (act.kind === 'fill' && !desktop.window?.elements.some(isWritable));
  const [verb = ''] = act.said.split(' ');
  const sum = canCalculate && (readCalculation(words) ?? readCalculation(`${verb} ${words}`));
  if (sum) return yield* calculate(desktop, sum);
  switch (act.kind) {
    case 'fill':
    case 'choose':
      if ('replacesLatest' in act && desktop.latestText) yield* undo(desktop);
      return yield* fillIn(desktop, what, wording);
    case 'press':
      return yield* press(desktop, words);
    case 'do':
      return yield* perform(desktop, act.verb, what, wording);
    case 'send':
      return yield* press(desktop, words || texts.sending);
    case 'tick': {
      const found = yield* desktop.waitFor((elements) =>
        findNamed(words, elements, ({ role }) => /^(?:checkbox|switch|radio)$/.test(role)),
      );
      if (!found) throw new NotFound(texts.noSuchControl(words));
      return yield* tick(desktop, found.element, act.isOn);
    }
    case 'undo':
      return yield* undo(desktop);
    case 'key':
      yield* desktop.current();
      yield* desktop.press(words);
      return desktop.tools.reportDone(texts.pressedKey(words));
    case 'scroll': {
      yield* desktop.current();
      const direction = act.to === 'up' || act.to === 'top' ? 'up' : 'down';
      const amount = act.to === 'top' || act.to === 'bottom' ? 10 : 5;
      if (!(yield* desktop.act('computer_scroll', { direction, amount }, direction)))
        throw new StepFailed(texts.steppedIn);
      return desktop.tools.reportDone(texts.scrolled);
    }
    case 'save':
      return yield* save(desktop, words);
    case 'tell':
    case 'show':
    case 'find':
    case 'look':
      return desktop.tools.reportAnswer(yield* describeWindow(desktop, words));
    case 'unknown': {
      const { elements } = yield* desktop.current();
      if (namesControl(words, elements)) return yield* press(desktop, words);
      throw new NotFound(texts.notUnderstood);
    }
    default:
      throw new NotFound(texts.notUnderstood);
  }
}
