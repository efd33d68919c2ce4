import { untilAborted } from '../../../../core/async/until-aborted.ts';
import { userFiles } from '../../../../core/user-files/user-files.ts';
import type { PanelQuestion } from '../../overlay/overlay.ts';
import { ComputerToolError } from '../../tool-error.ts';
import type { ScreenContext } from '../screen-context.ts';
import type { Action } from './action.ts';
import { bringToFront } from './front-app.ts';
import { joinSentences, movedElementError, typedSoFar } from './input-refusals.ts';

/** macOS keeps documents there that were never saved. Changing them damages no file of the user. */
const AUTOSAVE_FOLDER = '/Autosave Information/';
/** Clocks of file systems are less exact than ours. */
const CLOCK_TOLERANCE_MS = 2000;

/** What an input would do: press a control with this label, or a key. */
export interface Effect {
  label: string;
  isKey?: boolean;
}

/** Asks the user before an action, unless it is known to be harmless. A permission holds for a single action. */
export class Consent {
  readonly #context: Omit<ScreenContext, 'driver'>;
  /** By turn, the documents that the user has allowed it to change. */
  readonly #documents = new Map<string, Set<string>>();

  constructor(context: Omit<ScreenContext, 'driver'>) {
    this.#context = context;
  }

  async askFor(action: Action, { label, isKey = false }: Effect): Promise<void> {
    const question = { kind: 'confirm' as const, label: asWritten(label), key: isKey };
    await this.#ask(action, question, label, deniedAction(label));
  }

  /**
   * Asks about what an input would do now, and again if that is something else after the answer. Without an effect
   * there is nothing to ask about. `allowed` is the one that the user has agreed to for an earlier attempt, which had no
   * effect. Returns the one that they have agreed to last.
   */
  async askForCurrent(
    action: Action,
    readEffect: () => Promise<Effect | undefined>,
    allowed?: Effect,
  ): Promise<Effect | undefined> {
    for (let answered = allowed; ; ) {
      const effect = await readEffect();
      if (effect === undefined) {
        // The element that the user has allowed is gone, and the input would press another one.
        if (answered !== allowed) throw movedElementError();
        return undefined;
      }
      if (effect.label === answered?.label && effect.isKey === answered.isKey) {
        if (answered === allowed) this.#record(effect.label);
        return effect;
      }
      await this.askFor(action, effect);
      answered = effect;
    }
  }

  /** Doesn't ask about documents that the turn has created or was already allowed to change. */
  async askForEdit(action: Action, document: string | undefined): Promise<void> {
    const { turnId } = action.call;
    if (!document || this.#context.access.mode() === 'allow_all') return;
    const allowed = this.#documents.get(turnId) ?? new Set();
    if (allowed.has(document) || document.includes(AUTOSAVE_FOLDER)) return;
    if (await this.#isNew(turnId, document)) return;
    const file = document.split(/[\\/]/).at(-1) ?? document;
    const refusal =
      '사용자가 이 파일을 고치는 것을 거부했다. 새 문서에서 작업하거나, 고치지 말고 사용자에게 알린다.';
    await this.#ask(action, { kind: 'edit', file: asWritten(file) }, `파일 편집: ${file}`, refusal);
    this.#documents.set(turnId, allowed.add(document));
  }

  forget(turnId: string): void {
    this.#documents.delete(turnId);
  }

  async #ask(action: Action, question: PanelQuestion, target: string, refusal: string): Promise<void> {
    const { session, ask } = this.#context;
    const { call, typed } = action;
    await session.guardInput(call, typed);
    session.pause('confirm');
    let answer: string;
    try {
      answer = await untilAborted(ask(question), call.signal);
    } finally {
      if (!call.signal.aborted) session.resume();
    }
    // Stopping the run also answers the question with "deny". This throws then, so that the agent learns of
    // the stop.
    await session.ready(call);
    if (answer !== 'allow') {
      const message = joinSentences(refusal, typedSoFar(action));
      throw new ComputerToolError('approval_denied', message, { kind: 'write', target });
    }
    this.#record(target);
    const front = await action.driver.frontApp();
    if (front?.pid !== action.target.pid) await bringToFront(this.#context, action);
  }

  #record(target: string): void {
    this.#context.notes.addApproval({ kind: 'write', target, decision: 'once' });
  }

  async #isNew(turnId: string, document: string): Promise<boolean> {
    const since = this.#context.memory.turnSince(turnId);
    if (since === undefined) return false;
    try {
      const { birthtimeMs } = await userFiles.stat(document);
      return birthtimeMs >= since - CLOCK_TOLERANCE_MS;
    } catch {
      return false;
    }
  }
}

/** Some characters reverse what follows, so that a name would be shown as another one: "fdp.exe" as "exe.pdf". */
function asWritten(name: string): string {
  return name.replaceAll(/\p{Bidi_Control}/gu, '');
}

function deniedAction(label: string): string {
  return (
    `사용자가 '${label}' 실행을 거부했다. ` +
    '같은 결과를 내는 다른 방법(다른 단축키·메뉴)도 쓰지 말고, 거부되었다고 답한다.'
  );
}
