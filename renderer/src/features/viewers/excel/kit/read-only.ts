import { CustomCommandExecutionError } from '@univerjs/presets';

const BLOCKED_WORDS = [
  'set-range-values',
  'set-cell',
  'delete',
  'insert',
  'paste',
  'cut',
  'clear',
  'edit',
  'input',
  'undo',
  'redo',
  'open-replace-dialog',
  'replace-current-match',
  'replace-all-matches',
  'sheet-replace',
  'remove',
  'add',
  'move',
  'merge',
  'unmerge',
];

const READING_KEYS = new Set([
  'ArrowUp',
  'ArrowDown',
  'ArrowLeft',
  'ArrowRight',
  'PageUp',
  'PageDown',
  'Home',
  'End',
  'Tab',
  'Escape',
]);

const EDITING_EVENTS = ['dblclick', 'beforeinput', 'textInput', 'compositionstart', 'paste', 'cut', 'drop'];

/** Whether the kit may carry out a command in a workbook that is only read. */
export function isReadingCommand(commandId: string): boolean {
  const id = commandId.toLowerCase();
  // The arrow keys move the selection, not cells.
  return id.includes('move-selection') || !BLOCKED_WORDS.some((word) => id.includes(word));
}

/** Refuses a command by the kit's own cancellation, which it doesn't treat as an error. */
export class ReadonlyModeBlock extends CustomCommandExecutionError {
  readonly code = ['ExcelViewer', 'ReadonlyModeBlock'];
  readonly meta: { commandId: string };

  constructor(commandId: string) {
    super('ReadonlyModeBlock');
    this.name = 'ReadonlyModeBlock';
    this.meta = { commandId };
  }
}

/** Keeps typing and everything else that would change a cell from what lies within the container. */
export function keepFromEditing(container: HTMLElement): Disposable {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  container.addEventListener('keydown', (event) => !isReadingKey(event) && refuse(event), options);
  for (const type of EDITING_EVENTS) container.addEventListener(type, refuse, options);
  return { [Symbol.dispose]: () => listening.abort() };
}

/**
 * Chords are left to the application, which quits and closes tabs by them: what the kit would do at one is a
 * command, and refused as such.
 */
function isReadingKey({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  return READING_KEYS.has(key) || ((ctrlKey || metaKey) && !altKey);
}

function refuse(event: Event): void {
  event.stopImmediatePropagation();
  event.preventDefault();
}
