import { EventEmitter } from 'node:events';
import type { BrowserWindow, BrowserWindowConstructorOptions, Rectangle } from 'electron';
import { beforeEach, expect, test, vi } from 'vitest';
import type { DisplayArea } from '../displays.ts';
import { ComputerUseOverlay } from './computer-use-overlay.ts';
import type { PanelAction, PanelQuestion } from './overlay.ts';

const screens: DisplayArea[] = [0, 1000].map((x, id) => {
  const bounds = { x, y: 0, width: 1000, height: 800 };
  return { id, bounds, workArea: bounds };
});

/** A window without a browser. The test decides when its page has been drawn, and how high it is. */
class FakeOverlayWindow extends EventEmitter {
  static opened: FakeOverlayWindow[] = [];
  static height: () => unknown = () => 60;

  readonly scripts: string[] = [];
  readonly number = FakeOverlayWindow.opened.push(this);
  readonly isGlow: boolean;
  bounds: Rectangle;
  isShown = false;
  isGone = false;
  /** What keeps the window out of the way: of the focus, of screenshots and of the mouse. */
  readonly isFocusable: boolean;
  isInScreenshots = true;
  ignoresMouse = false;
  openWindow: (details: { url: string }) => unknown = () => {};
  readonly webContents = Object.assign(new EventEmitter(), {
    executeJavaScript: async (script: string) => {
      this.scripts.push(script);
      return FakeOverlayWindow.height();
    },
    setWindowOpenHandler: (handler: (details: { url: string }) => unknown) => {
      this.openWindow = handler;
    },
  });

  constructor({ x = 0, y = 0, width = 0, height = 0, ...options }: BrowserWindowConstructorOptions) {
    super();
    this.bounds = { x, y, width, height };
    this.isGlow = options.webPreferences?.javascript === false;
    this.isFocusable = options.focusable ?? true;
  }

  static get panel(): FakeOverlayWindow {
    const panel = FakeOverlayWindow.opened.findLast(({ isGlow }) => !isGlow);
    if (!panel) throw new Error('There is no panel');
    return panel;
  }

  static get glow(): FakeOverlayWindow[] {
    return FakeOverlayWindow.opened.filter(({ isGlow, isGone }) => isGlow && !isGone);
  }

  /** The kind of state that the panel shows. */
  get kind(): string | undefined {
    const shown = this.scripts.findLast((script) => script.includes('data-kind'));
    return /data-kind=\\"(\w+)/.exec(shown ?? '')?.[1];
  }

  press(action: PanelAction): void {
    const event = { url: `torvan-cu://${action}/`, preventDefault: vi.fn() };
    this.webContents.emit('will-navigate', event);
    expect(event.preventDefault).toHaveBeenCalled();
  }

  setAlwaysOnTop() {}
  setVisibleOnAllWorkspaces() {}
  setContentProtection(isProtected: boolean) {
    this.isInScreenshots = !isProtected;
  }
  setIgnoreMouseEvents(ignores: boolean) {
    this.ignoresMouse = ignores;
  }
  async loadURL() {}
  isVisible = () => this.isShown;
  isDestroyed = () => this.isGone;
  getBounds = () => this.bounds;
  setBounds(bounds: Rectangle) {
    this.bounds = bounds;
  }
  showInactive() {
    this.isShown = true;
  }
  hide() {
    this.isShown = false;
  }
  destroy() {
    this.isGone = true;
    this.isShown = false;
  }
  getMediaSourceId = () => `window:${this.number}:0`;
}

const settled = () => new Promise(setImmediate);
const question: PanelQuestion = { kind: 'confirm', label: 'Send', key: false };

let shownScreens: DisplayArea[];
let actions: PanelAction[];
let overlay: ComputerUseOverlay;

beforeEach(() => {
  FakeOverlayWindow.opened = [];
  FakeOverlayWindow.height = () => 60;
  shownScreens = screens;
  actions = [];
  const screenAt = (x: number) =>
    shownScreens.find(({ bounds }) => x < bounds.x + bounds.width) ?? screens[0];
  overlay = new ComputerUseOverlay({
    translate: (key) => key,
    appWindows: () => [],
    displays: {
      all: () => shownScreens,
      primary: () => screenAt(0) as DisplayArea,
      nearest: ([x]) => screenAt(x) as DisplayArea,
      matching: ([x]) => screenAt(x) as DisplayArea,
    },
    openWindow: (options) => new FakeOverlayWindow(options) as unknown as BrowserWindow,
  });
  overlay.setPanelActionHandler((action) => actions.push(action));
});

test('if two states are drawn at the same time, the last one sets the position of the panel', async () => {
  const heights = [Promise.withResolvers<number>(), Promise.withResolvers<number>()];
  let count = 0;
  FakeOverlayWindow.height = () => heights[count++]?.promise;
  overlay.showRunning([1500, 100], 'Click');
  overlay.showCountdown(3, 0);
  heights[1]?.resolve(60);
  await settled();
  heights[0]?.resolve(200);
  await settled();
  const { panel } = FakeOverlayWindow;
  expect(panel).toMatchObject({ kind: 'countdown', isShown: true });
  expect(panel.bounds).toEqual({ x: 244, y: 700, width: 512, height: 92 });
});

test('a new step keeps a requested position, and otherwise only changes the height', async () => {
  overlay.showRunning([1500, 100], 'Click');
  overlay.updateRunningStep('Type');
  await settled();
  const { panel } = FakeOverlayWindow;
  expect(panel.bounds).toEqual({ x: 1244, y: 700, width: 512, height: 92 });
  FakeOverlayWindow.height = () => 80;
  overlay.updateRunningStep('A long text');
  await settled();
  expect(panel.bounds).toEqual({ x: 1244, y: 680, width: 512, height: 112 });
  overlay.movePanelAwayFrom([1500, 750]);
  FakeOverlayWindow.height = () => 60;
  overlay.updateRunningStep('Click');
  await settled();
  expect(panel.bounds).toEqual({ x: 1244, y: 8, width: 512, height: 92 });
  overlay.showHold();
  await settled();
  expect(panel.bounds.x).toBe(1244);
});

test('the panel moves away from the point where the agent acts', async () => {
  overlay.showRunning(null, null);
  await settled();
  overlay.movePanelAwayFrom([500, 400]);
  expect(FakeOverlayWindow.panel.bounds.y).toBe(700);
  overlay.movePanelAwayFrom([500, 750]);
  expect(FakeOverlayWindow.panel.bounds.y).toBe(8);
});

test('every display has a border while the agent acts, also one that is connected later', async () => {
  overlay.showRunning(null, null);
  const early = FakeOverlayWindow.glow;
  overlay.showHold();
  for (const window of early) window.emit('ready-to-show');
  expect(early.map(({ isShown }) => isShown)).toEqual([false, false]);
  overlay.showRecheck();
  expect(early.map(({ isShown }) => isShown)).toEqual([true, true]);
  expect(overlay.glowWindowIds()).toEqual(early.map(({ number }) => number));

  const bounds = { x: 2000, y: 0, width: 800, height: 600 };
  shownScreens = [...screens, { id: 2, bounds, workArea: bounds }];
  overlay.showRunning(null, null);
  expect(FakeOverlayWindow.glow.map((window) => window.bounds.x)).toEqual([0, 1000, 2000]);
  expect(early.every(({ isGone }) => isGone)).toBe(true);
});

test.each<[string, () => unknown]>([
  ['a countdown', () => overlay.showCountdown(3, 0)],
  ['the user in control', () => overlay.showHold()],
  ['a sign-in', () => overlay.showLogin(true)],
  ['a question', () => overlay.askOnPanel(question)],
  ['the end', () => overlay.showFinal('done')],
  ['closing', () => overlay.closeOverlay()],
])('the borders are hidden for %s', (_name, act) => {
  overlay.showRunning(null, null);
  overlay.showRunning(null, null);
  const { glow } = FakeOverlayWindow;
  expect(glow.map(({ isShown }) => isShown)).toEqual([true, true]);
  act();
  expect(glow.map(({ isShown }) => isShown)).toEqual([false, false]);
});

test('the border and the panel leave the desktop to the user and the agent', () => {
  overlay.showRunning(null, null);
  for (const window of FakeOverlayWindow.opened)
    expect(window).toMatchObject({
      isFocusable: false,
      isInScreenshots: false,
      ignoresMouse: window.isGlow,
    });
});

test('a click with the middle button counts like any other, and opens no window', async () => {
  const answer = overlay.askOnPanel(question);
  await settled();
  expect(FakeOverlayWindow.panel.openWindow({ url: 'torvan-cu://allow/' })).toEqual({ action: 'deny' });
  expect(await answer).toBe('allow');
});

test('a question is only answered by its own buttons, and only after it was drawn', async () => {
  overlay.showRunning(null, null);
  await settled();
  const answer = overlay.askOnPanel(question);
  const answered = vi.fn();
  void answer.then(answered);
  FakeOverlayWindow.panel.press('allow');
  await settled();
  FakeOverlayWindow.panel.press('stop');
  await settled();
  expect(answered).not.toHaveBeenCalled();
  FakeOverlayWindow.panel.press('allow');
  expect(await answer).toBe('allow');
  expect(actions).toEqual(['allow', 'stop', 'allow']);
});

test('a question is denied when its panel closes or shows another one', async () => {
  const first = overlay.askOnPanel(question);
  const second = overlay.askOnPanel({ ...question, label: 'Delete' });
  expect(await first).toBe('deny');
  overlay.closeOverlay();
  expect(await second).toBe('deny');
  const third = overlay.askOnPanel(question);
  overlay.answerPanel('allow');
  expect(await third).toBe('allow');
});

test('a panel that is closed while it is being drawn does not open again', async () => {
  const drawn = Promise.withResolvers<number>();
  FakeOverlayWindow.height = () => drawn.promise;
  overlay.showRunning(null, null);
  overlay.closeOverlay();
  drawn.resolve(60);
  await settled();
  overlay.updateRunningStep('Click');
  expect(FakeOverlayWindow.opened.filter(({ isShown }) => isShown)).toEqual([]);
  expect(overlay.panelWindowId()).toBeNull();
});

test('a panel is shown even if its page fails, and replaced if its process has crashed', async () => {
  FakeOverlayWindow.height = () => {
    throw new Error('failed');
  };
  overlay.showHold();
  await settled();
  const { panel } = FakeOverlayWindow;
  expect(panel).toMatchObject({ isShown: true, bounds: { height: 92 } });
  panel.webContents.emit('render-process-gone');
  overlay.showHold();
  expect(FakeOverlayWindow.panel).not.toBe(panel);
});
