import { readFileSync } from 'node:fs';
import { XDisplay } from '../../browser/x-display.ts';

/** Distance between notifications, and to the edge of the screen. */
const GAP = 16;

/** Places dialogs relative to the application's windows. */
export class DialogPlace {
  readonly #display: XDisplay;
  readonly #windows: readonly number[];
  /** The parent window. */
  readonly #owner: number | undefined;

  /** Undefined without an X display. */
  static async find(): Promise<DialogPlace | undefined> {
    const display = await XDisplay.connect();
    if (!display) return undefined;
    const windows: number[] = [];
    for (const window of await display.windows()) {
      const [[processId], protocols] = await Promise.all([
        display.read(window, '_NET_WM_PID'),
        display.read(window, 'WM_PROTOCOLS'),
      ]);
      // The browser also has invisible windows.
      const isSeen = protocols.length > 0;
      if (isSeen && processId && parentOf(processId) === process.ppid) windows.push(window);
    }
    const [active = 0] = await display.read(display.root, '_NET_ACTIVE_WINDOW');
    return new DialogPlace(display, windows, windows.includes(active) ? active : windows[0]);
  }

  private constructor(display: XDisplay, windows: readonly number[], owner?: number) {
    this.#display = display;
    this.#windows = windows;
    this.#owner = owner;
  }

  /** Needed if the window manager lets users focus the application behind its dialog, or if there is none. */
  onApplicationFocus(listener: () => void): void {
    for (const window of this.#windows) this.#display.onFocus(window, listener);
  }

  /**
   * Centres the next window of this process over the application, or on the screen. It stays above the
   * application's windows and receives their input.
   */
  async beforeApplication(): Promise<void> {
    const display = this.#display;
    const owner = this.#owner ?? display.root;
    const around = await display.areaOf(owner);
    this.#receiveWindow(async (window) => {
      const type = '_NET_WM_WINDOW_TYPE_DIALOG';
      const states = ['_NET_WM_STATE_MODAL', '_NET_WM_STATE_SKIP_TASKBAR'];
      await Promise.all([
        display.write(window, '_NET_WM_WINDOW_TYPE', 'ATOM', [type]),
        display.write(window, 'WM_TRANSIENT_FOR', 'WINDOW', [owner]),
        display.write(window, '_NET_WM_STATE', 'ATOM', states),
      ]);
      const { width, height } = await display.areaOf(window);
      display.move(window, around.x + (around.width - width) / 2, around.y + (around.height - height) / 2);
    });
  }

  /**
   * Puts the next window of this process into the corner of the screen below other notifications, without
   * focus.
   */
  async inCorner(others: number): Promise<void> {
    const display = this.#display;
    const focused = await display.focused();
    const [left = 0, top = 0, workWidth] = await display.read(display.root, '_NET_WORKAREA');
    const right = left + (workWidth ?? (await display.areaOf(display.root)).width);
    this.#receiveWindow(async (window) => {
      // The second type is for window managers that don't support notifications and would tile the window.
      const types = ['_NET_WM_WINDOW_TYPE_NOTIFICATION', '_NET_WM_WINDOW_TYPE_UTILITY'];
      const states = ['_NET_WM_STATE_ABOVE', '_NET_WM_STATE_SKIP_TASKBAR', '_NET_WM_STATE_SKIP_PAGER'];
      await Promise.all([
        display.write(window, '_NET_WM_WINDOW_TYPE', 'ATOM', types),
        // No keyboard input and no frame.
        display.write(window, 'WM_HINTS', 'WM_HINTS', [1, 0, 0, 0, 0, 0, 0, 0, 0]),
        display.write(window, '_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', [2, 0, 0, 0, 0]),
        display.write(window, '_NET_WM_STATE', 'ATOM', states),
      ]);
      const { width, height } = await display.areaOf(window);
      display.move(window, right - width - GAP, top + GAP + others * (height + GAP));
      // Some systems give it the focus anyway.
      display.onFocus(window, () => display.focus(focused));
    });
  }

  #receiveWindow(prepare: (window: number) => Promise<void>): void {
    this.#display.onNewWindow((window, processId) => {
      if (parentOf(processId) === process.pid) void prepare(window);
    });
  }
}

/** Read from /proc. */
function parentOf(processId: number): number | undefined {
  try {
    const description = readFileSync(`/proc/${processId}/stat`, 'utf8');
    // The program name may contain anything; state and parent id follow it.
    return Number(description.slice(description.lastIndexOf(')') + 2).split(' ')[1]);
  } catch {
    return undefined;
  }
}
