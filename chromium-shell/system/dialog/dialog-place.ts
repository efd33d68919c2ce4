import { readFileSync } from 'node:fs';
import { XDisplay } from '../../browser/x-display.ts';

interface Size {
  width: number;
  height: number;
}

interface Position {
  x: number;
  y: number;
}

/** Between a notification and whatever is next to it. */
const GAP = 16;

/** The application's windows, before which a dialog stands. */
export class DialogPlace {
  readonly #display: XDisplay;
  readonly #windows: readonly number[];
  /** The one that it belongs to. */
  readonly #owner: number | undefined;

  /** Undefined where windows can't know of each other. */
  static async find(): Promise<DialogPlace | undefined> {
    const display = await XDisplay.connect();
    if (!display) return undefined;
    const windows: number[] = [];
    for (const window of await display.windows()) {
      const [[processId], protocols] = await Promise.all([
        display.read(window, '_NET_WM_PID'),
        display.read(window, 'WM_PROTOCOLS'),
      ]);
      // A browser has others, too, which nobody sees.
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

  /** Where the window manager lets people turn to the application though its dialog is open, or nobody manages windows. */
  onApplicationFocus(listener: () => void): void {
    for (const window of this.#windows) this.#display.onFocus(window, listener);
  }

  /**
   * In the middle of the application's window, or of the screen. The window that this process opens next stays above
   * the application's own and takes the keys and clicks that are meant for that.
   */
  async beforeApplication({ width, height }: Size): Promise<Position> {
    const owner = this.#owner;
    if (owner !== undefined) {
      this.#describeNextWindow(async (window) => {
        await this.#display.write(window, 'WM_TRANSIENT_FOR', 'WINDOW', [owner]);
        await this.#display.write(window, '_NET_WM_WINDOW_TYPE', 'ATOM', ['_NET_WM_WINDOW_TYPE_DIALOG']);
        const states = ['_NET_WM_STATE_MODAL', '_NET_WM_STATE_SKIP_TASKBAR'];
        await this.#display.write(window, '_NET_WM_STATE', 'ATOM', states);
      });
    }
    const around = await this.#display.areaOf(owner ?? this.#display.root);
    return {
      x: Math.max(0, Math.round(around.x + (around.width - width) / 2)),
      y: Math.max(0, Math.round(around.y + (around.height - height) / 2)),
    };
  }

  /** Below others that are there, where it disturbs nobody. The window that this process opens next takes no keys. */
  async inCorner({ width, height }: Size, others: number): Promise<Position> {
    const focused = await this.#display.focused();
    this.#describeNextWindow(async (window) => {
      await this.#display.write(window, 'WM_HINTS', 'WM_HINTS', [1, 0, 0, 0, 0, 0, 0, 0, 0]);
      await this.#display.write(window, '_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', [2, 0, 0, 0, 0]);
      // The second for window managers that know no notifications and would make room for them.
      const types = ['_NET_WM_WINDOW_TYPE_NOTIFICATION', '_NET_WM_WINDOW_TYPE_UTILITY'];
      await this.#display.write(window, '_NET_WM_WINDOW_TYPE', 'ATOM', types);
      const states = ['_NET_WM_STATE_ABOVE', '_NET_WM_STATE_SKIP_TASKBAR', '_NET_WM_STATE_SKIP_PAGER'];
      await this.#display.write(window, '_NET_WM_STATE', 'ATOM', states);
      // Where nobody keeps it from taking them all the same.
      this.#display.onFocus(window, () => this.#display.focus(focused));
    });
    const [x = 0, y = 0, workWidth] = await this.#display.read(this.#display.root, '_NET_WORKAREA');
    const screenWidth = workWidth ?? (await this.#display.areaOf(this.#display.root)).width;
    return { x: x + screenWidth - width - GAP, y: y + GAP + others * (height + GAP) };
  }

  #describeNextWindow(describe: (window: number) => Promise<void>): void {
    this.#display.onNewWindow((window, processId) => {
      if (parentOf(processId) === process.pid) void describe(window);
    });
  }
}

/** As Linux tells it. */
function parentOf(processId: number): number | undefined {
  try {
    const description = readFileSync(`/proc/${processId}/stat`, 'utf8');
    // After the program's name, which may hold anything, come its state and its parent.
    return Number(description.slice(description.lastIndexOf(')') + 2).split(' ')[1]);
  } catch {
    return undefined;
  }
}
