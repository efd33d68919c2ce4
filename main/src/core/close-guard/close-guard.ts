import { randomUUID } from 'node:crypto';
import { app, BrowserWindow, type Dialog, dialog, type MessageBoxOptions } from 'electron';
import type { DocSyncBusyState } from '#shared/ipc/namespaces/doc-sync.ts';
import type { CloseConfirmationRequest, CloseType } from '#shared/ipc/namespaces/window.ts';
import { errorConsoleLogger } from '#shared/log/error-console-logger.ts';
import type { Translate } from '../i18n/i18n-service.ts';
import { createSender } from '../ipc/senders.ts';
import { focusWindow } from '../windows/focus-window.ts';
import { type ProjectWindowsOptions, windowsOfProject } from '../windows/project-windows.ts';
import type { WindowManager } from '../windows/window-manager.ts';

const PREPARATION_WAIT_MS = 3000;
const IDLE: DocSyncBusyState = { isScanning: false, hasLocalJobs: false };

/** Reports work that closing would interrupt. */
interface BusyStates {
  getAnyBusyState(): Promise<DocSyncBusyState>;
  getBusyStateForProjectId(projectId: number): Promise<DocSyncBusyState>;
  /** Emitted whenever a project has no work left, possibly many times. */
  on(event: 'idle', listener: () => unknown): unknown;
}

/** The coding agent's work for pages, which ends with them. */
interface AgentTurns {
  /** For this page, or for any. */
  isWorking(pageId?: number): boolean;
  /** Emitted whenever a turn has ended. */
  on(event: 'turn-ended', listener: () => unknown): unknown;
}

export interface CloseGuardOptions extends ProjectWindowsOptions {
  windowManager: Pick<
    WindowManager,
    'on' | 'getProjectPathForWindow' | 'getWorkspaceWindows' | 'getAllWindows' | 'closeAllWindows'
  >;
  translate: Translate;
  /** Without it nothing counts as busy. */
  busyStates?: BusyStates;
  agentTurns?: AgentTurns;
  dialogs?: Pick<Dialog, 'showMessageBox'>;
}

/** What closing would interrupt. */
type Work = Omit<CloseConfirmationRequest, 'type'>;

type PageAnswer = 'prepared' | 'failed' | 'none';

/** A page is asking its user whether to interrupt running work. */
interface Question {
  window: BrowserWindow;
  type: CloseType;
}

interface Preparation {
  /** Only the page that was asked may answer. */
  senderId: number;
  resolve(answer: PageAnswer): void;
}

/**
 * Handles every attempt to close a window or quit: pages save their canvases first, and the user is asked
 * about unsaved canvases and unfinished uploads.
 */
export class CloseGuard {
  readonly #options: CloseGuardOptions;
  readonly #dialogs: Pick<Dialog, 'showMessageBox'>;
  readonly #preparations = new Map<string, Preparation>();
  readonly #preparingWindows = new Set<BrowserWindow>();
  /** Windows whose page hangs or did not answer. The main process asks the user itself for these. */
  readonly #silentWindows = new WeakSet<BrowserWindow>();
  #question: Question | null = null;
  #isPreparingQuit = false;
  /** The quit is confirmed: nothing is prevented any more. */
  #isQuitting = false;

  constructor(options: CloseGuardOptions) {
    this.#options = options;
    this.#dialogs = options.dialogs ?? dialog;
  }

  init(): void {
    this.#options.windowManager.on('window-created', (window, type) => {
      if (type === 'workspace' || type === 'code') this.guardWindow(window);
    });
    app.on('before-quit', (event) => {
      if (this.#isQuitting) return;
      event.preventDefault();
      const isPreparingClose = [...this.#preparingWindows].some(hasLivePage);
      if (this.#isAsking || this.#isPreparingQuit || isPreparingClose) return;
      this.checkBusyAndConfirmQuit().catch((error) => errorConsoleLogger.error(error));
    });
    this.#options.busyStates?.on('idle', () => this.#withdrawQuestion());
    this.#options.agentTurns?.on('turn-ended', () => this.#withdrawQuestion());
  }

  guardWindow(window: BrowserWindow): void {
    window.on('close', (event) => {
      if (this.#isQuitting) return;
      if (this.#isAsking || this.#isPreparingQuit || this.#preparingWindows.has(window)) {
        event.preventDefault();
        return;
      }
      const folderPath = this.#options.windowManager.getProjectPathForWindow(window);
      if (folderPath === null && !this.#isAgentWorkingIn(window)) return;
      event.preventDefault();
      this.checkBusyAndConfirmClose(window, folderPath).catch((error) => errorConsoleLogger.error(error));
    });

    // A page that hangs or was reloaded has lost the question it was showing.
    const forgetQuestion = () => {
      if (this.#question?.window === window) this.resetPendingConfirmation();
    };
    window.on('unresponsive', () => {
      forgetQuestion();
      this.#silentWindows.add(window);
    });
    window.on('responsive', () => this.#silentWindows.delete(window));
    window.webContents.on('did-finish-load', forgetQuestion);
  }

  checkBusyAndConfirmQuit(): Promise<void> {
    return this.#onceReadyToQuit(async () => {
      const work = await this.#allWork();
      const window = this.#windowToAskIn(work);
      if (isUnderWay(work) && window) {
        await this.sendConfirmation(window, 'app', work);
        return;
      }
      this.#isQuitting = true;
      app.quit();
    });
  }

  async checkBusyAndConfirmClose(window: BrowserWindow, folderPath: string | null): Promise<void> {
    this.#preparingWindows.add(window);
    try {
      if (!(await this.prepareWindowClose(window, 'window'))) return;
    } finally {
      this.#preparingWindows.delete(window);
    }
    const work = await this.#workIn(window, folderPath);
    if (isUnderWay(work) && hasLivePage(window)) await this.sendConfirmation(window, 'window', work);
    else this.forceClose(window);
  }

  /** Reloads the page of a window after it has saved its canvases. */
  async reload(window: BrowserWindow): Promise<void> {
    if (this.#isPreparingQuit || this.#preparingWindows.has(window)) return;
    const showsFolder = this.#options.windowManager.getWorkspaceWindows().includes(window);
    this.#preparingWindows.add(window);
    try {
      if (showsFolder && !(await this.prepareWindowClose(window, 'window'))) return;
    } finally {
      this.#preparingWindows.delete(window);
    }
    if (!window.isDestroyed()) window.webContents.reload();
  }

  /** Prepares one window after the other; false as soon as the user cancels. */
  async prepareWorkspaceWindowsClose(type: CloseType): Promise<boolean> {
    for (const window of this.#options.windowManager.getWorkspaceWindows()) {
      if (!(await this.prepareWindowClose(window, type))) return false;
    }
    return true;
  }

  /** Has the page save its canvases. On failure the user can retry, discard them or cancel. */
  async prepareWindowClose(window: BrowserWindow, type: CloseType): Promise<boolean> {
    // Other windows have no canvases.
    if (!this.#options.windowManager.getAllWindows('workspace').includes(window)) return true;
    while (hasLivePage(window)) {
      if ((await this.requestClosePreparation(window, type)) || !hasLivePage(window)) return true;
      const choice = await this.#askAboutUnsavedCanvas(window);
      if (choice === 'discard') {
        await this.requestClosePreparation(window, type, true);
        return true;
      }
      if (choice === 'cancel') return window.isDestroyed();
    }
    return true;
  }

  /** Whether the page has saved everything. No answer within the time limit counts as no. */
  async requestClosePreparation(
    window: BrowserWindow,
    type: CloseType,
    hasGivenUp = false,
  ): Promise<boolean> {
    const requestId = randomUUID();
    const { promise, resolve } = Promise.withResolvers<PageAnswer>();
    this.#preparations.set(requestId, { senderId: window.webContents.id, resolve });
    const timer = setTimeout(() => resolve('none'), PREPARATION_WAIT_MS);
    createSender(window).window.requestClosePreparation({ requestId, type, hasGivenUp });

    const answer = await promise;
    clearTimeout(timer);
    this.#preparations.delete(requestId);
    if (answer === 'none') this.#silentWindows.add(window);
    else this.#silentWindows.delete(window);
    return answer === 'prepared';
  }

  completeClosePreparation(requestId: string, ok: unknown, senderId?: number): void {
    const preparation = this.#preparations.get(requestId);
    if (!preparation || (senderId !== undefined && senderId !== preparation.senderId)) return;
    preparation.resolve(ok === true ? 'prepared' : 'failed');
  }

  /**
   * Asks the user whether to interrupt running work: on the page, or in a message box when the page does not
   * respond.
   */
  async sendConfirmation(window: BrowserWindow, type: CloseType, work: Work): Promise<void> {
    if (!this.#silentWindows.has(window)) {
      this.#question = { window, type };
      focusWindow(window);
      createSender(window).window.requestCloseConfirmation({ type, ...work });
      return;
    }
    if (!(await this.#askAboutInterruption(window, work))) return;
    if (type === 'window') this.forceClose(window);
    else this.forceQuitAll();
  }

  /** Unlike `close`, `destroy` emits no event that the guard would prevent. */
  forceClose(window: BrowserWindow): void {
    if (!window.isDestroyed()) window.destroy();
  }

  forceQuitAll(): void {
    this.enableForceQuit();
    this.#options.windowManager.closeAllWindows();
    app.quit();
  }

  /** Saves all windows again: the user may have edited in other windows while one was asking. */
  quitAll(): Promise<void> {
    this.resetPendingConfirmation();
    return this.#onceReadyToQuit(() => this.forceQuitAll());
  }

  enableForceQuit(): void {
    this.#isQuitting = true;
    this.resetPendingConfirmation();
  }

  resetPendingConfirmation(): void {
    this.#question = null;
  }

  /** False once the asking page is gone, so that it can't block the quit for ever. */
  get #isAsking(): boolean {
    return this.#question !== null && hasLivePage(this.#question.window);
  }

  async #onceReadyToQuit(goOn: () => void | Promise<void>): Promise<void> {
    this.#isPreparingQuit = true;
    try {
      if (await this.prepareWorkspaceWindowsClose('app')) await goOn();
    } finally {
      this.#isPreparingQuit = false;
    }
  }

  /** The work finished while the user was being asked: withdraws the question and closes or quits. */
  async #withdrawQuestion(): Promise<void> {
    const question = this.#question;
    if (!question || !this.#isAsking) return;
    const { window, type } = question;
    const folderPath = this.#options.windowManager.getProjectPathForWindow(window);
    const work = type === 'window' ? await this.#workIn(window, folderPath) : await this.#allWork();
    if (isUnderWay(work) || this.#question !== question) return;
    this.resetPendingConfirmation();
    createSender(window).window.withdrawCloseConfirmation();
    if (type === 'window') window.close();
    // A user who has moved on to another window probably no longer wants to quit.
    else if ([null, window].includes(BrowserWindow.getFocusedWindow())) app.quit();
  }

  async #allWork(): Promise<Work> {
    const { busyStates, agentTurns } = this.#options;
    return {
      busyState: (await busyStates?.getAnyBusyState()) ?? IDLE,
      isAgentWorking: agentTurns?.isWorking() ?? false,
    };
  }

  async #workIn(window: BrowserWindow, folderPath: string | null): Promise<Work> {
    const busyState = folderPath === null ? IDLE : await this.#busyStateWithout(folderPath);
    return { busyState, isAgentWorking: this.#isAgentWorkingIn(window) };
  }

  #isAgentWorkingIn(window: BrowserWindow): boolean {
    return hasLivePage(window) && (this.#options.agentTurns?.isWorking(window.webContents.id) ?? false);
  }

  /** Where the agent works, which takes no project folder, or else in the latest window that shows one. */
  #windowToAskIn({ isAgentWorking }: Work): BrowserWindow | undefined {
    const { windowManager } = this.#options;
    const all = windowManager.getAllWindows();
    const atWork = isAgentWorking ? all.findLast((window) => this.#isAgentWorkingIn(window)) : undefined;
    return atWork ?? windowManager.getWorkspaceWindows().filter(hasLivePage).at(-1);
  }

  /** The documents under way of which closing this window would cut off: none if another one shows the same project. */
  async #busyStateWithout(folderPath: string): Promise<DocSyncBusyState> {
    const { projectService, busyStates } = this.#options;
    const projectId = projectService.getProjectId(folderPath);
    if (projectId === null || windowsOfProject(projectId, this.#options).length > 1) return IDLE;
    return (await busyStates?.getBusyStateForProjectId(projectId)) ?? IDLE;
  }

  async #askAboutUnsavedCanvas(window: BrowserWindow): Promise<'retry' | 'discard' | 'cancel'> {
    const { translate } = this.#options;
    const text = translate('common:canvas.closeUnsaved');
    const buttons = [
      translate('common:canvas.closeRetry'),
      translate('common:canvas.closeDiscard'),
      translate('common:cancel'),
    ];
    const button = await this.#ask(window, { title: text, message: text, buttons });
    return (['retry', 'discard'] as const)[button] ?? 'cancel';
  }

  async #askAboutInterruption(window: BrowserWindow, { isAgentWorking }: Work): Promise<boolean> {
    const { translate } = this.#options;
    const title = translate(isAgentWorking ? 'common:closeConfirm.agentTitle' : 'common:closeConfirm.title');
    const button = await this.#ask(window, {
      title,
      message: title,
      detail: translate(
        isAgentWorking ? 'common:closeConfirm.agentDescription' : 'common:closeConfirm.description',
      ),
      buttons: [translate('common:closeConfirm.confirm'), translate('common:closeConfirm.cancel')],
    });
    return button === 0;
  }

  /** Answers the index of the button. The first is the default, the last one cancels. */
  async #ask(window: BrowserWindow, question: MessageBoxOptions & { buttons: string[] }): Promise<number> {
    focusWindow(window);
    const { response } = await this.#dialogs.showMessageBox(window, {
      type: 'warning',
      defaultId: 0,
      cancelId: question.buttons.length - 1,
      noLink: true,
      ...question,
    });
    return response;
  }
}

function isUnderWay({ busyState, isAgentWorking }: Work): boolean {
  return busyState.hasLocalJobs || isAgentWorking;
}

/** A crashed page can neither save nor answer. */
function hasLivePage(window: BrowserWindow): boolean {
  return !window.isDestroyed() && !window.webContents.isDestroyed() && !window.webContents.isCrashed();
}
