import { isActingFormula, isEditor, needsConfirmation } from '../../access/harmless-actions.ts';
import { isCalculator } from '../../access/risky-actions.ts';
import type { FocusInfo } from '../../driver/computer-driver.ts';
import type { KeyCombo } from '../../format/key-combos.ts';
import { type Action, focusOwner, pressableElements } from './action.ts';
import type { ActionContext } from './action-context.ts';
import type { Effect } from './consent.ts';
import { type Control, isActing, isChoosing, nameToAllow } from './controls.ts';
import { requireFront } from './front-app.ts';
import { displayKeyCombo } from './keys.ts';

const OPEN_MENU_LAYER = 101;

/** What receives keys at the moment. */
interface Receiver {
  focus: FocusInfo;
  /** The control that Return and space press. */
  control: Control | undefined;
  /** Whether letters are written into a text. Elsewhere each may be a command. */
  isText: boolean;
}

/** Reads the keyboard focus. Fails unless the application is in front. */
export async function readFocus(context: ActionContext, action: Action): Promise<FocusInfo> {
  const front = await requireFront(context, action);
  return action.driver.focus(focusOwner(action, front));
}

/** Identifies a text with several lines that has the focus. */
export function textId({ target }: Action, { role, title }: FocusInfo): string {
  return role === 'AXTextArea' ? `${target.id} ${title}` : '';
}

/** What the keys would do now. Undefined if there is nothing to ask about. */
export async function effectOfKeys(
  context: ActionContext,
  action: Action,
  pressed: KeyCombo,
): Promise<Effect | undefined> {
  const { driver, target } = action;
  const { platform } = driver;
  const mode = context.access.mode();
  const receiver = await readReceiver(context, action);
  const { isText, focus, control } = receiver;
  const display: Effect = { label: displayKeyCombo(platform, pressed), isKey: true };
  const isPlain = pressed.mods.every((name) => name === 'shift');
  if (mode === 'allow_all') return undefined;
  if (isPlain && pressed.key === 'return') {
    const buttons = focus.defaultButtons.map((title) => ({ role: 'AXButton', title, desc: '' }));
    const controls = [...buttons, ...(control ? [control] : [])];
    for (const each of controls) context.office.requireHarmless(action, each.title);
    const label = controls.map((each) => nameToAllow(context, action, each)).find(Boolean);
    if (label) return { label };
    const startsLine = isText && (isEditor(target.id) || context.linedTexts.has(textId(action, focus)));
    return controls.length > 0 || startsLine || isCalculator(target.id) ? undefined : display;
  }
  if (isPlain && pressed.key === 'space' && control) return effectOfPress(context, action, control);
  if (isPlain && [...pressed.key].length === 1 && isText) return undefined;
  return needsConfirmation({ ...pressed, platform, isInText: isText }, mode) ? display : undefined;
}

/** The same for a text without line breaks and tabs. */
export async function effectOfText(
  context: ActionContext,
  action: Action,
  text: string,
): Promise<Effect | undefined> {
  const { isText, control } = await readReceiver(context, action);
  if ((isText && !isActingFormula(text)) || context.access.mode() === 'allow_all') return undefined;
  const pressed = control && text.includes(' ') ? effectOfPress(context, action, control) : undefined;
  return pressed ?? { label: text, isKey: true };
}

function effectOfPress(context: ActionContext, action: Action, control: Control): Effect | undefined {
  context.office.requireHarmless(action, control.title);
  const label = isChoosing(control) ? undefined : nameToAllow(context, action, control);
  return label === undefined ? undefined : { label };
}

async function readReceiver(context: ActionContext, action: Action): Promise<Receiver> {
  const focus = await readFocus(context, action);
  const { role = '', title = '', editable } = focus;
  const menuItem = await chosenMenuItem(action);
  if (menuItem) return { focus: { ...focus, defaultButtons: [] }, control: menuItem, isText: false };
  const focused = { role, title, desc: '' };
  const control = isActing(focused) ? focused : undefined;
  const { id } = action.target;
  // Some editors don't describe their text.
  const isText = editable || (!control && (isEditor(id) || isCalculator(id)));
  return { focus, control, isText };
}

/** Keys go to an open menu, although the focus may be said to be in the text below. */
async function chosenMenuItem(action: Action): Promise<Control | undefined> {
  const windows = await action.driver.windows();
  if (!windows.some(({ pid, layer }) => pid === action.target.pid && layer === OPEN_MENU_LAYER))
    return undefined;
  const items = (await pressableElements(action)).filter(({ role }) => role === 'AXMenuItem');
  // Without one, this is no menu but a tooltip, or a list of suggestions.
  const isOpen = items.some(({ opensMenu }) => !opensMenu);
  const chosen = items.findLast(({ selected, focused }) => selected || focused);
  return isOpen ? (chosen ?? { role: 'AXMenuItem', title: '', desc: '' }) : undefined;
}
