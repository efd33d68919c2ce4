import { readFileSync } from 'node:fs';
import { XDisplay } from '../../browser/x-display.ts';

interface Size {
  width: number;
  height: number;
}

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

  /** In the middle of the application's window, or of the screen. */
  async position({ width, height }: Size): Promise<{ x: number; y: number }> {
    const around = await this.#display.areaOf(this.#owner ?? this.#display.root);
    return {
      x: Math.max(0, Math.round(around.x + (around.width - width) / 2)),
      y: Math.max(0, Math.round(around.y + (around.height - height) / 2)),
    };
  }

  /**
   * Lets the window that this process is about to open stay above the application's own, and take the keys and clicks that
   * are meant for that.
   */
  receiveWindow(): void {
    const owner = this.#owner;
    this.#display.onNewWindow(async (window, processId) => {
      if (owner === undefined || parentOf(processId) !== process.pid) return;
      await Promise.all([
        this.#display.write(window, 'WM_TRANSIENT_FOR', 'WINDOW', [owner]),
        this.#display.write(window, '_NET_WM_WINDOW_TYPE', 'ATOM', ['_NET_WM_WINDOW_TYPE_DIALOG']),
        this.#display.write(window, '_NET_WM_STATE', 'ATOM', [
          '_NET_WM_STATE_MODAL',
          '_NET_WM_STATE_SKIP_TASKBAR',
        ]),
      ]);
    });
  }
}

function parentOf(processId: number): number | undefined {
  try {
    const description = readFileSync(`/proc/${processId}/stat`, 'utf8');
    // After the program's name, which may hold anything, come its state and its parent.
    return Number(description.slice(description.lastIndexOf(')') + 2).split(' ')[1]);
  } catch {
    return undefined;
  }
}
