import { type GlobalShortcut, globalShortcut } from 'electron';
import type { ComputerRunState, PauseReason } from '#shared/computer-use/run-state.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { pause } from '../../../core/async/pause.ts';
import type { NotificationGate } from '../../../core/shell/notification-gate.ts';
import type { GetDriver, IdleTimes, Point } from '../driver/computer-driver.ts';
import type { Overlay, PanelAction } from '../overlay/overlay.ts';
import type { TurnCall } from '../turn-call.ts';
import { RunStoppedError, UserIntervenedError } from './run-faults.ts';
import type { RunSession } from './run-session.ts';
import { WaitingCalls } from './waiting-calls.ts';

const log = areaLog('computer-use');

const STOP_KEY = 'Escape';
const POLL_INTERVAL_MS = 200;
/** The run continues after the user has not used mouse and keyboard for this long. */
const QUIET_TIME_MS = 3000;
/** Time for the event of a panel button to arrive, if that was what the user has pressed. */
const PANEL_PRESS_MS = 120;
const LOGIN_DETECTED_MS = 1300;
const FINAL_PANEL_MS = 2500;
/** A run ends if the agent makes no tool call for this long. */
const LONGEST_SILENCE_MS = 90_000;
const NOTIFICATION_TOKEN = 'computer-use';

/** Pauses in which the user uses the computer, so that the agent has to read the screen again. */
const interventionReasons: readonly PauseReason[] = ['user_input', 'hold', 'login'];

type Running = Extract<ComputerRunState, { status: 'running' }>;
type Options = Required<RunSessionOptions>;

export interface RunSessionOptions {
  driver: GetDriver;
  /** Receives every new state. */
  publish(state: ComputerRunState): void;
  overlay: Overlay;
  notificationGate: Pick<NotificationGate, 'suppress' | 'release'>;
  shortcuts?: Pick<GlobalShortcut, 'register' | 'isRegistered' | 'unregister'>;
}

export function createRunSession({ shortcuts = globalShortcut, ...options }: RunSessionOptions): RunSession {
  return new ComputerRunSession({ shortcuts, ...options });
}

class ComputerRunSession implements RunSession {
  readonly #options: Options;
  readonly #waiting = new WaitingCalls();
  #state: ComputerRunState = { status: 'idle' };
  /** Aborted when the run is paused, resumed or ended. This stops the polling that belongs to the old state. */
  #phase = new AbortController();
  /** When the run was started or resumed. Earlier input of the user does not pause it. */
  #baseline = 0;
  #interventions = 0;
  /** Turns that the user has stopped and that have not ended yet. */
  readonly #stoppedTurns = new Set<string>();
  /** The user has used the computer since the agent last read the screen. */
  #isStale = false;
  #isRechecking = false;
  /** The number of running operations that press the stop key themselves. */
  #stopKeyPresses = 0;
  #watchdog: NodeJS.Timeout | undefined;
  #finalPanel: NodeJS.Timeout | undefined;

  constructor(options: Options) {
    this.#options = options;
    options.overlay.setPanelActionHandler((action) => this.#handlePanelAction(action));
  }

  get state(): ComputerRunState {
    return this.#state;
  }

  get interventions(): number {
    return this.#interventions;
  }

  begin(call: TurnCall, near: Point | null, step: string, app: string): void {
    this.#refuseStopped(call);
    this.#restartWatchdog();
    const state = this.#state;
    // Only the user ends a pause, even if it was another turn that was paused.
    if (state.status === 'paused') return;
    if (state.status === 'running' && state.turnId === call.turnId) this.setStep(step, app);
    else this.#start(call, near, step, app);
  }

  setStep(step: string, app: string): void {
    if (this.#state.status !== 'running') return;
    if (!this.#isRechecking) this.#options.overlay.updateRunningStep(step);
    this.#publish({ ...this.#state, step, app });
  }

  pause(reason: 'approval' | 'confirm'): void {
    if (this.#state.status === 'running') this.#pause({ reason });
  }

  hold(): void {
    const state = this.#state;
    if (state.status === 'running') this.#interventions += 1;
    else if (state.status !== 'paused' || state.reason !== 'user_input') return;
    this.#pause({ reason: 'hold' });
    this.#options.overlay.showHold();
  }

  requestLogin(reason: string, detect: boolean): void {
    if (this.#state.status !== 'running') return;
    this.#pause({ reason: 'login', login: { reason, detected: false } });
    this.#options.overlay.showLogin(detect);
  }

  loginDetected(): void {
    const state = this.#state;
    if (state.status !== 'paused' || state.reason !== 'login') return;
    this.#enterPhase((phase) => this.#resumeAfterLogin(phase));
    this.#publish({ ...state, login: { reason: state.login?.reason ?? '', detected: true } });
    this.#options.overlay.showLoginDetected();
  }

  waitingLogin(turnId: string): boolean {
    const state = this.#state;
    return state.status === 'paused' && state.turnId === turnId && state.login?.detected === false;
  }

  resume(): void {
    const state = this.#state;
    if (state.status !== 'paused') return;
    this.#restartWatchdog();
    this.#isRechecking = interventionReasons.includes(state.reason) && this.#waiting.size > 0;
    const { turnId } = state;
    this.#run({ turnId, app: null, step: null, ...(this.#isRechecking && { recheck: true }) });
    if (this.#isRechecking) this.#options.overlay.showRecheck();
    else this.#options.overlay.showRunning(null, null);
    this.#waiting.releaseAll();
  }

  takeStale(): boolean {
    const isStale = this.#isStale;
    this.#isStale = false;
    return isStale;
  }

  startRecheck(): void {
    if (this.#state.status !== 'running') return;
    this.#isRechecking = true;
    this.#publish({ ...this.#state, recheck: true });
    this.#options.overlay.showRecheck();
  }

  endRecheck(): void {
    if (!this.#isRechecking) return;
    this.#isRechecking = false;
    if (this.#state.status !== 'running') return;
    const { recheck: _, ...state } = this.#state;
    this.#publish(state);
    this.#options.overlay.updateRunningStep(state.step);
  }

  stop(reason: 'user_stop' | 'shortcut'): void {
    const state = this.#state;
    if (state.status !== 'running' && state.status !== 'paused') return;
    this.#stoppedTurns.add(state.turnId);
    this.#finish({ status: 'stopped', turnId: state.turnId, reason });
    this.#showFinal('stopped');
    this.#waiting.stop();
  }

  end(turnId: string, done = false): void {
    const state = this.#state;
    this.#stoppedTurns.delete(turnId);
    if (state.status === 'idle' || state.turnId !== turnId) {
      this.#waiting.stop(turnId);
      return;
    }
    this.#waiting.stop();
    // The panel still shows that the run was stopped, and closes by itself.
    if (state.status === 'stopped') this.#publish({ status: 'idle' });
    else if (state.status === 'running' && done) {
      this.#finish({ status: 'done', turnId: state.turnId });
      this.#showFinal('done');
    } else this.#finish({ status: 'idle' });
  }

  async ready(call: TurnCall): Promise<void> {
    this.#restartWatchdog();
    this.#refuseStopped(call);
    while (this.#state.status === 'paused') {
      await this.#waiting.join(call);
      // The turn may have been stopped again after the call was released.
      this.#refuseStopped(call);
    }
  }

  async guardInput(call: TurnCall, typed = 0): Promise<void> {
    const phase = this.#phase.signal;
    if (this.#state.status === 'running' && (await this.#hasUserInput())) await this.#pauseForInput(phase);
    await this.ready(call);
    if (this.#isStale) throw new UserIntervenedError(typed);
    // Another turn has run in between, or the run has ended after a long silence.
    const state = this.#state;
    if (state.status !== 'running' || state.turnId !== call.turnId) this.#start(call, null, null, null);
  }

  async withoutStopKey<Result>(operation: () => Promise<Result>): Promise<Result> {
    this.#stopKeyPresses += 1;
    this.#updateStopKey();
    try {
      return await operation();
    } finally {
      this.#stopKeyPresses -= 1;
      this.#updateStopKey();
    }
  }

  #refuseStopped({ turnId, signal }: TurnCall): void {
    if (signal.aborted || this.#stoppedTurns.has(turnId)) throw new RunStoppedError();
  }

  #start({ turnId }: TurnCall, near: Point | null, step: string | null, app: string | null): void {
    clearTimeout(this.#finalPanel);
    this.#isStale = false;
    this.#isRechecking = false;
    this.#run({ turnId, app, step });
    this.#options.overlay.showRunning(near, step);
    this.#options.notificationGate.suppress(NOTIFICATION_TOKEN);
  }

  #run(run: Omit<Running, 'status'>): void {
    this.#baseline = performance.now();
    this.#enterPhase((phase) => this.#watchInput(phase));
    this.#publish({ status: 'running', ...run });
  }

  #pause(pause: { reason: PauseReason; login?: { reason: string; detected: boolean } }): void {
    if (this.#state.status !== 'running' && this.#state.status !== 'paused') return;
    const { turnId } = this.#state;
    if (interventionReasons.includes(pause.reason)) this.#isStale = true;
    this.#enterPhase(pause.reason === 'user_input' ? (phase) => this.#awaitQuiet(phase) : undefined);
    this.#publish({ status: 'paused', turnId, ...pause });
  }

  /** Not if the user has pressed a button of the panel, which ends the phase. */
  async #pauseForInput(phase: AbortSignal): Promise<void> {
    await pause(PANEL_PRESS_MS, phase).catch(() => {});
    if (phase.aborted) return;
    this.#interventions += 1;
    this.#pause({ reason: 'user_input' });
    this.#options.overlay.showCountdown(QUIET_TIME_MS / 1000, 0);
  }

  #finish(state: ComputerRunState): void {
    this.#isStale = false;
    this.#isRechecking = false;
    clearTimeout(this.#finalPanel);
    this.#enterPhase();
    this.#publish(state);
    this.#options.overlay.closeOverlay();
    this.#options.notificationGate.release(NOTIFICATION_TOKEN);
  }

  #showFinal(kind: 'stopped' | 'done'): void {
    this.#options.overlay.showFinal(kind);
    this.#finalPanel = setTimeout(() => {
      this.#options.overlay.closeOverlay();
      if (this.#state.status === 'done') this.#publish({ status: 'idle' });
    }, FINAL_PANEL_MS).unref();
  }

  #publish(state: ComputerRunState): void {
    this.#state = state;
    this.#updateStopKey();
    this.#options.publish(state);
  }

  /**
   * Registers the stop key only while the run is active, since other applications don't receive it meanwhile.
   */
  #updateStopKey(): void {
    const { shortcuts } = this.#options;
    const isWanted = this.#state.status === 'running' && this.#stopKeyPresses === 0;
    if (isWanted === shortcuts.isRegistered(STOP_KEY)) return;
    if (!isWanted) shortcuts.unregister(STOP_KEY);
    else if (!shortcuts.register(STOP_KEY, () => this.stop('shortcut'))) log.warn('중지 키를 등록하지 못함');
  }

  /** Ends the previous phase and its work. */
  #enterPhase(work?: (phase: AbortSignal) => Promise<void>): void {
    this.#phase.abort();
    this.#phase = new AbortController();
    const { signal } = this.#phase;
    work?.(signal).catch((error) => {
      if (!signal.aborted) log.error(error);
    });
  }

  async #watchInput(phase: AbortSignal): Promise<void> {
    do await pause(POLL_INTERVAL_MS, phase);
    while (!(await this.#hasUserInput()));
    await this.#pauseForInput(phase);
  }

  async #awaitQuiet(phase: AbortSignal): Promise<void> {
    const start = performance.now();
    for (;;) {
      await pause(POLL_INTERVAL_MS, phase);
      const idle = await this.#idleTimes();
      phase.throwIfAborted();
      const quietTime = idle ? Math.min(idle.key, idle.press, idle.move) * 1000 : performance.now() - start;
      const remaining = QUIET_TIME_MS - quietTime;
      if (remaining <= 0) return this.resume();
      this.#options.overlay.tickCountdown(Math.ceil(remaining / 1000), 1 - remaining / QUIET_TIME_MS);
    }
  }

  async #resumeAfterLogin(phase: AbortSignal): Promise<void> {
    await pause(LOGIN_DETECTED_MS, phase);
    this.resume();
  }

  /** Whether the user has pressed a key or clicked. Pointer movements don't count. */
  async #hasUserInput(): Promise<boolean> {
    const idle = await this.#idleTimes();
    if (!idle) return false;
    const sinceBaseline = performance.now() - this.#baseline;
    const isFound = Math.min(idle.key, idle.press) * 1000 < sinceBaseline;
    if (isFound) log.info('사용자 입력 감지', { ...idle, sinceBaseline });
    return isFound;
  }

  /** Undefined if the helper program fails. */
  async #idleTimes(): Promise<IdleTimes | undefined> {
    try {
      return await (await this.#options.driver()).idle();
    } catch {
      return undefined;
    }
  }

  #restartWatchdog(): void {
    clearTimeout(this.#watchdog);
    this.#watchdog = setTimeout(() => {
      if (this.#state.status === 'running') this.end(this.#state.turnId);
    }, LONGEST_SILENCE_MS).unref();
  }

  #handlePanelAction(action: PanelAction): void {
    void this.#giveFocusBack().catch(() => {});
    if (action === 'stop') this.stop('user_stop');
    else if (action === 'take') this.hold();
    else if (action === 'resume' || action === 'login_done') this.resume();
  }

  /** On macOS a click on the panel can bring this application to the front. */
  async #giveFocusBack(): Promise<void> {
    const driver = await this.#options.driver();
    if (driver.platform !== 'mac') return;
    const front = await driver.frontApp();
    if (front?.pid !== process.pid) return;
    const previousPid = await driver.previousFrontPid();
    if (previousPid) await driver.activate(previousPid);
  }
}
