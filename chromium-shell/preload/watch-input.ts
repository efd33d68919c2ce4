import type { Input } from 'electron';
import type { connectToMainProcess } from './connect-to-main-process.ts';

/**
 * Runs in every frame's preload world, before the page's code: the application sees each key first, wherever the
 * focus is, and its menu gets what the page leaves. Even frames that run no scripts of their own run this.
 */
export function watchInput(
  { tell, askAboutKey }: ReturnType<typeof connectToMainProcess>,
  isVisible: boolean,
): void {
  function toInput(event: KeyboardEvent): Input {
    const pressed = { shift: event.shiftKey, control: event.ctrlKey, alt: event.altKey, meta: event.metaKey };
    return {
      ...pressed,
      type: event.type === 'keydown' ? 'keyDown' : 'keyUp',
      key: event.key,
      code: event.code,
      isAutoRepeat: event.repeat,
      isComposing: event.isComposing,
      location: event.location,
      modifiers: Object.entries(pressed).flatMap(([name, isPressed]) => (isPressed ? [name] : [])),
    };
  }

  /** With which Chromium reloads a page, moves a caret through it or leaves it, as no application wants. */
  function isForBrowser({ key, ctrlKey, altKey }: KeyboardEvent): boolean {
    if (ctrlKey) return key === 'F5' || key.toLowerCase() === 'r';
    return altKey ? key === 'ArrowLeft' || key === 'ArrowRight' : key === 'F5' || key === 'F7';
  }

  function offerKey(event: KeyboardEvent): void {
    if (!event.isTrusted) return;
    const input = toInput(event);
    if (askAboutKey(input) === 'prevented') {
      event.preventDefault();
      event.stopImmediatePropagation();
      return;
    }
    let isKeptFromBrowser = false;
    const keepFromBrowser = () => {
      isKeptFromBrowser = !event.defaultPrevented;
      event.preventDefault();
    };
    // The last listener of all, so that the page finds the key as it would on Electron.
    if (isVisible && isForBrowser(event)) addEventListener('keydown', keepFromBrowser);
    // The menu takes what the page leaves, and that shows once every listener has run. Timers need scripts.
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      removeEventListener('keydown', keepFromBrowser);
      if (isKeptFromBrowser || !event.defaultPrevented) tell({ type: 'unhandled-key', input });
      port1.close();
    };
    port2.postMessage('');
  }

  addEventListener('keydown', offerKey, true);
  addEventListener(
    'keyup',
    (event) => event.isTrusted && tell({ type: 'input', input: toInput(event) }),
    true,
  );
  if (isVisible) addEventListener('focus', () => tell({ type: 'focus' }));
  else addEventListener('pointerdown', () => tell({ type: 'focus' }), true);
}
