import { afterEach, beforeEach, vi } from 'vitest';
import type { ComputerPlatform, ComputerUseMode } from '#shared/computer-use/apps.ts';
import { type AccessPolicy, createAccessPolicy } from '../access/access-policy.ts';
import type { ComputerDriver } from '../driver/computer-driver.ts';
import type { Overlay, PanelAnswer, PanelQuestion } from '../overlay/overlay.ts';
import { CallNotes, type ScreenContext } from '../screen/screen-context.ts';
import { ScreenMemory } from '../screen/screen-memory.ts';
import { createRunSession } from '../session/create-run-session.ts';
import { RunStoppedError } from '../session/run-faults.ts';
import type { RunSession } from '../session/run-session.ts';
import type { TurnCall } from '../turn-call.ts';
import { SimulatedDesktop } from './simulated-desktop.ts';

interface SimulatedRunOptions {
  platform?: ComputerPlatform;
  mode?: ComputerUseMode;
  /** Used instead of the driver of the simulated desktop. */
  driver?: ComputerDriver;
}

/** A run on a desktop in memory, with a user who answers questions at once. */
export class SimulatedRun {
  readonly desktop = new SimulatedDesktop();
  readonly session: RunSession;
  readonly access: AccessPolicy;
  readonly context: ScreenContext;
  /** What the user was asked. */
  readonly questions: PanelQuestion[] = [];
  answer: (question: PanelQuestion) => PanelAnswer | Promise<PanelAnswer> = () => 'allow';
  readonly #turns = new Map<string, AbortController>();

  constructor({ platform = 'mac', mode = 'ask', driver }: SimulatedRunOptions = {}) {
    const settings = new Map<string, unknown>([
      ['computerUse.mode', mode],
      ['computerUse.allowedApps', []],
    ]);
    const usedDriver = driver ?? this.desktop.driver(platform);
    const getDriver = async () => usedDriver;
    this.access = createAccessPolicy({
      config: {
        get: (key) => (settings.get(key) ?? null) as never,
        set: (key, value) => void settings.set(key, value),
      },
      driver: getDriver,
      platform,
    });
    this.session = createRunSession({
      driver: getDriver,
      publish: () => {},
      overlay: silentOverlay,
      notificationGate: { suppress: () => {}, release: () => {} },
      shortcuts: { register: () => true, isRegistered: () => false, unregister: () => {} },
    });
    this.context = {
      driver: getDriver,
      access: this.access,
      session: this.session,
      overlay: { ...silentOverlay },
      displays: this.desktop.displays,
      translate: (key) => key,
      ask: async (question) => {
        this.questions.push(question);
        return this.answer(question);
      },
      memory: new ScreenMemory(),
      notes: new CallNotes(),
    };
  }

  call(turnId = 'turn'): TurnCall {
    const turn = this.#turns.get(turnId) ?? new AbortController();
    this.#turns.set(turnId, turn);
    return { turnId, signal: turn.signal };
  }

  endTurn(turnId = 'turn'): void {
    this.#turns.get(turnId)?.abort(new RunStoppedError());
    this.#turns.delete(turnId);
    this.session.end(turnId);
    this.access.endTurn(turnId);
  }
}

/** Lets time pass only in `withoutWaiting`, or where a test advances it. Refused inputs are not logged. */
export function withSimulatedTime(): void {
  beforeEach(() => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date', 'performance'] });
  });
  afterEach(() => void vi.useRealTimers());
}

/** Advances the simulated time until the work is done. */
export async function withoutWaiting<Result>(work: Promise<Result>): Promise<Result> {
  let isSettled = false;
  const settle = () => {
    isSettled = true;
  };
  work.then(settle, settle);
  for (;;) {
    await new Promise(setImmediate);
    if (isSettled) return work;
    vi.advanceTimersToNextTimer();
  }
}

export const silentOverlay: Overlay = {
  setPanelActionHandler: () => {},
  showRunning: () => {},
  updateRunningStep: () => {},
  showCountdown: () => {},
  tickCountdown: () => {},
  showHold: () => {},
  showLogin: () => {},
  showLoginDetected: () => {},
  showRecheck: () => {},
  showFinal: () => {},
  askOnPanel: async () => 'deny',
  answerPanel: () => {},
  closeOverlay: () => {},
  glowWindowIds: () => [],
  panelWindowId: () => null,
  movePanelAwayFrom: () => {},
};
