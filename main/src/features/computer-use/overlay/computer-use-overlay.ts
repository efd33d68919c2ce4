import { BrowserWindow, type Rectangle } from 'electron';
import type { Translate } from '../../../core/i18n/i18n-service.ts';
import { type Displays, displays } from '../displays.ts';
import type { Point } from '../driver/computer-driver.ts';
import { GlowWindows } from './glow-windows.ts';
import { isAnswer, type Overlay, type PanelAction, type PanelAnswer, type PanelQuestion } from './overlay.ts';
import { type OpenWindow, openOverlayWindow, pageUrl, windowNumber } from './overlay-window.ts';
import type { PanelState } from './panel-content.ts';
import {
  ACTION_SCHEME,
  countdownScript,
  PANEL_MARGIN,
  PANEL_WIDTH,
  panelPage,
  showStateScript,
} from './panel-page.ts';
import { isNear, placePanel } from './place-panel.ts';

const DEFAULT_HEIGHT = 60;

interface PanelPlacement {
  near: Point | null;
}

interface PendingQuestion {
  answer(answer: PanelAnswer): void;
  /** False until the question is drawn. Earlier clicks were meant for what the panel showed before. */
  isShown: boolean;
}

export interface OverlayOptions {
  translate: Translate;
  /** The application's ordinary windows. */
  appWindows(): BrowserWindow[];
  displays?: Displays;
  openWindow?: OpenWindow;
}

/** Errors of its windows are ignored, so that they don't end the run. */
export class ComputerUseOverlay implements Overlay {
  readonly #options: Required<OverlayOptions>;
  readonly #glow: GlowWindows;
  #panel: BrowserWindow | undefined;
  #panelDisplayId: number | undefined;
  #handleAction: (action: PanelAction) => void = () => {};
  #question: PendingQuestion | undefined;
  #renderCount = 0;
  /** The position that was requested for the panel, until it is drawn. */
  #placement: PanelPlacement | undefined;
  #isCountingDown = false;

  constructor(options: OverlayOptions) {
    this.#options = { displays, openWindow: (window) => new BrowserWindow(window), ...options };
    this.#glow = new GlowWindows(this.#options.displays, this.#options.openWindow);
  }

  setPanelActionHandler(handle: (action: PanelAction) => void): void {
    this.#handleAction = handle;
  }

  showRunning(near: Point | null, step: string | null): void {
    this.#glow.ensureGlowWindows();
    this.#show({ kind: 'running', step }, near);
  }

  updateRunningStep(step: string | null): void {
    void this.#renderPanel({ kind: 'running', step });
  }

  showCountdown(secs: number, progress: number): void {
    this.#glow.hideGlowWindows();
    this.#show({ kind: 'countdown', secs, progress });
  }

  tickCountdown(secs: number, progress: number): void {
    if (this.#isCountingDown) void this.#runInPanel(countdownScript(secs, progress));
  }

  showHold(): void {
    this.#glow.hideGlowWindows();
    this.#show({ kind: 'hold' });
  }

  showLogin(detect: boolean): void {
    this.#glow.hideGlowWindows();
    this.#show({ kind: 'login', detect });
  }

  showLoginDetected(): void {
    this.#glow.ensureGlowWindows();
    this.#show({ kind: 'login_detected' });
  }

  showRecheck(): void {
    this.#glow.ensureGlowWindows();
    this.#show({ kind: 'recheck' });
  }

  showFinal(kind: 'done' | 'stopped'): void {
    this.#glow.hideGlowWindows();
    this.#show({ kind });
  }

  askOnPanel(question: PanelQuestion): Promise<PanelAnswer> {
    this.#glow.hideGlowWindows();
    this.answerPanel('deny');
    const { promise, resolve } = Promise.withResolvers<PanelAnswer>();
    const pending: PendingQuestion = { answer: resolve, isShown: false };
    this.#question = pending;
    void this.#show(question).then(() => {
      pending.isShown = true;
    });
    return promise;
  }

  answerPanel(answer: PanelAnswer): void {
    const question = this.#question;
    this.#question = undefined;
    question?.answer(answer);
  }

  closeOverlay(): void {
    this.#glow.hideGlowWindows();
    this.answerPanel('deny');
    this.#livePanel?.destroy();
    this.#panel = undefined;
  }

  glowWindowIds(): number[] {
    return this.#glow.live.map(windowNumber).filter((number) => number !== null);
  }

  panelWindowId(): number | null {
    const panel = this.#livePanel;
    return panel ? windowNumber(panel) : null;
  }

  movePanelAwayFrom(point: Point): void {
    const panel = this.#livePanel;
    if (!panel?.isVisible() || !isNear(panel.getBounds(), point)) return;
    const { workArea } = this.#options.displays.nearest(point);
    panel.setBounds(this.#placeFor(workArea, panel.getBounds().height, point));
  }

  get #livePanel(): BrowserWindow | undefined {
    return this.#panel?.isDestroyed() ? undefined : this.#panel;
  }

  #show(state: PanelState, near: Point | null = null): Promise<void> {
    this.#ensurePanelWindow();
    return this.#renderPanel(state, { near });
  }

  /** If states follow each other quickly, only the last one sets the size and position of the window. */
  async #renderPanel(state: PanelState, placement?: PanelPlacement): Promise<void> {
    const panel = this.#livePanel;
    if (!panel) return;
    this.#renderCount += 1;
    const count = this.#renderCount;
    this.#isCountingDown = state.kind === 'countdown';
    this.#placement = placement ?? this.#placement;
    const height = await this.#drawState(state);
    if (count !== this.#renderCount || panel !== this.#livePanel) return;
    const windowHeight = height + 2 * PANEL_MARGIN;
    if (this.#placement) this.#showPanelNear(panel, this.#placement.near, windowHeight);
    else this.#resizePanelHeight(panel, windowHeight);
    this.#placement = undefined;
  }

  /** Returns the height that the state needs. */
  async #drawState(state: PanelState): Promise<number> {
    const height = await this.#runInPanel(showStateScript(state, this.#options.translate));
    return Number(height) || DEFAULT_HEIGHT;
  }

  async #runInPanel(script: string): Promise<unknown> {
    try {
      return await this.#livePanel?.webContents.executeJavaScript(script);
    } catch {
      return undefined;
    }
  }

  #showPanelNear(panel: BrowserWindow, near: Point | null, height: number): void {
    const { displays } = this.#options;
    const lastDisplay = displays.all().find(({ id }) => id === this.#panelDisplayId);
    const display = near ? displays.nearest(near) : (lastDisplay ?? displays.primary());
    this.#panelDisplayId = display.id;
    panel.setBounds(this.#placeFor(display.workArea, height, near));
    if (!panel.isVisible()) panel.showInactive();
  }

  /** In the lower half of the screen the bottom edge keeps its position, otherwise the top edge. */
  #resizePanelHeight(panel: BrowserWindow, height: number): void {
    const { x, y, width, height: oldHeight } = panel.getBounds();
    if (height === oldHeight) return;
    const { workArea } = this.#options.displays.matching([x, y, width, oldHeight]);
    const isLow = y + oldHeight / 2 > workArea.y + workArea.height / 2;
    panel.setBounds({ x, y: isLow ? y + oldHeight - height : y, width, height });
  }

  #placeFor(workArea: Rectangle, height: number, point: Point | null): Rectangle {
    const window = { width: PANEL_WIDTH + 2 * PANEL_MARGIN, height };
    const appWindows = this.#visibleAppWindowBounds();
    return placePanel({ workArea, window, shadow: PANEL_MARGIN, appWindows, point });
  }

  #visibleAppWindowBounds(): Rectangle[] {
    return this.#options
      .appWindows()
      .filter((window) => !window.isDestroyed() && window.isVisible() && !window.isMinimized())
      .map((window) => window.getBounds());
  }

  #ensurePanelWindow(): void {
    if (this.#livePanel) return;
    const panel = openOverlayWindow(this.#options.openWindow, {
      width: PANEL_WIDTH + 2 * PANEL_MARGIN,
      height: DEFAULT_HEIGHT + 2 * PANEL_MARGIN,
      acceptFirstMouse: true,
      maximizable: false,
      minimizable: false,
      fullscreenable: false,
    });
    const { webContents } = panel;
    webContents.on('will-navigate', (event) => {
      if (!event.url.startsWith(ACTION_SCHEME)) return;
      event.preventDefault();
      this.#handleLink(event.url);
    });
    // A click with the middle button opens a link in a new window.
    webContents.setWindowOpenHandler(({ url }) => {
      this.#handleLink(url);
      return { action: 'deny' };
    });
    // `#show` opens a new window for the next state.
    webContents.on('render-process-gone', () => panel.destroy());
    panel.loadURL(pageUrl(panelPage)).catch(() => {});
    this.#panel = panel;
  }

  #handleLink(url: string): void {
    const action = url.slice(ACTION_SCHEME.length).replace(/\/$/, '') as PanelAction;
    const isShown = this.#question?.isShown;
    this.#handleAction(action);
    if (isShown && isAnswer(action)) this.answerPanel(action);
  }
}
