import type { ComputerToolRecord, ComputerToolResult } from '#shared/computer-use/tool-calls.ts';
import { pause } from '../../../core/async/pause.ts';
import { Semaphore } from '../../../core/async/semaphore.ts';
import { UserIntervenedError } from '../session/run-faults.ts';
import type { RunSession } from '../session/run-session.ts';
import { ComputerToolError } from '../tool-error.ts';
import type { TurnCall } from '../turn-call.ts';
import { toToolError } from './input/input-refusals.ts';
import { OneTurnAtATime } from './one-turn-at-a-time.ts';
import { RepeatedFailures } from './repeated-failures.ts';
import type { ComputerObservation, LookRequest, ScreenExecutor, ToolInput } from './screen-executor.ts';

export interface ScreenToolRunner {
  /** Runs one call at a time, in the order in which they came. */
  run(call: TurnCall, toolName: string, input: ToolInput): Promise<ComputerToolResult>;
}

interface ScreenToolRunnerOptions {
  exe: ScreenExecutor;
  session: Pick<RunSession, 'interventions' | 'ready' | 'takeStale' | 'startRecheck' | 'endRecheck'>;
}

type ToolRecord = ComputerToolRecord & { observation?: ComputerObservation };

const MAX_WAIT_SECONDS = 5;
/** How long the panel shows at least that the agent reads the screen again. */
const RECHECK_MS = 700;

const actions = {
  computer_click: 'click',
  computer_type: 'typeText',
  computer_key: 'key',
  computer_scroll: 'scroll',
} as const;

/** These read the screen themselves, so they need no recheck after the user has changed something. */
const observingTools = ['computer_screenshot', 'computer_ax_tree', 'computer_request_login'];

export function createScreenToolRunner({ exe, session }: ScreenToolRunnerOptions): ScreenToolRunner {
  /** Only one call runs at a time, so that the inputs of two calls don't mix. */
  const calls = new Semaphore(1);
  const turns = new OneTurnAtATime();
  const failures = new RepeatedFailures();

  async function runAlone(call: TurnCall, toolName: string, input: ToolInput): Promise<ComputerToolResult> {
    const interventions = session.interventions;
    // Forgets those of a call that has failed.
    exe.takeCallRecords();
    exe.markTurn(call.turnId);
    failures.markTurn(call.turnId);
    const subject = isAction(toolName) ? exe.subject(call.turnId, toolName, input) : undefined;
    const refusal = subject && failures.refusalOf(subject);
    if (refusal) return { ok: false, error: refusal.failure };
    try {
      await session.ready(call);
      const isStale = session.takeStale();
      const record =
        isStale && !observingTools.includes(toolName)
          ? await recheck(call, input, 0)
          : await runTool(call, toolName, input).catch((error) => {
              if (error instanceof UserIntervenedError) return recheck(call, input, error.typed);
              throw error;
            });
      const { notes, approvals } = exe.takeCallRecords();
      const done = [record.done, ...notes].filter(Boolean).join('\n');
      if (subject) failures.forget(subject);
      const hasIntervened = isStale || session.interventions > interventions;
      return {
        ok: true,
        result: {
          ...record,
          ...(done && { done }),
          ...(approvals.length > 0 && { approvals }),
          ...(hasIntervened && { user_intervened: true }),
        },
      };
    } catch (fault) {
      const error = toToolError(fault);
      if (!(error instanceof ComputerToolError)) throw error;
      const warning = subject ? failures.count(subject, error) : '';
      return { ok: false, error: { ...error.failure, message: error.message + warning } };
    } finally {
      session.endRecheck();
    }
  }

  async function runTool(call: TurnCall, toolName: string, input: ToolInput): Promise<ToolRecord> {
    const request = appOf(input);
    if (isAction(toolName)) {
      const done = await exe[actions[toolName]](call, input);
      return { done, ...(await lookAfter(call, done)) };
    }
    switch (toolName) {
      case 'computer_screenshot': {
        await waitAsAsked(call, input);
        const { shot, notes, ocr } = await exe.look(call, { ...request, image: true });
        const text = ocr && `화면 글자(OS 문자 인식):\n${ocr}`;
        const lines = ['허락 밖 앱·바탕화면은 회색으로 가렸다.', ...notes, text];
        return { ...shot, done: lines.filter(Boolean).join('\n') };
      }
      case 'computer_ax_tree': {
        await waitAsAsked(call, input);
        const { observation } = await exe.look(call, { ...request, image: false });
        return { observation };
      }
      case 'computer_request_login': {
        const reason = String(input.reason ?? '');
        const { how, observation } = await exe.requestLogin(call, { ...request, reason });
        // The user has used the computer, but only to sign in.
        session.takeStale();
        const done =
          how === 'detected'
            ? '로그인 화면이 사라진 것을 앱이 확인했다. 로그인 성공을 보장하지 않으니 아래 관찰로 확인한다.'
            : '사용자가 로그인을 끝냈다고 알렸다. 아래 관찰로 확인한다.';
        return { done, login: how, observation };
      }
      default:
        throw new ComputerToolError('invalid_input', `모르는 컴퓨터 도구 ${toolName}`);
    }
  }

  /** Reads the screen after an action. If the action has closed the window, that is no error. */
  async function lookAfter(call: TurnCall, done: string): Promise<ToolRecord> {
    try {
      const { observation } = await exe.look(call, { image: false });
      return { observation };
    } catch (error) {
      if (!(error instanceof ComputerToolError) || error.extra.rule !== 'target_closed') throw error;
      return { done: `${done}\n${error.message}` };
    }
  }

  /** Reads the screen instead of running an action that the agent chose before the user intervened. */
  async function recheck(call: TurnCall, input: ToolInput, typed: number): Promise<ToolRecord> {
    session.takeStale();
    session.startRecheck();
    const shown = pause(RECHECK_MS, call.signal);
    const [{ observation }] = await Promise.all([exe.look(call, { ...appOf(input), image: false }), shown]);
    const interrupted =
      typed > 0
        ? `사용자가 끼어들어 입력을 멈췄다. 앞 ${typed}자까지만 들어갔을 수 있다.`
        : '사용자가 끼어들어 이 행동은 실행하지 않았거나 끝내지 못했다.';
    return {
      done: `${interrupted} 화면이 바뀌었을 수 있으니 아래 관찰로 다시 판단한다.`,
      observation,
      user_intervened: true,
      input_interrupted: true,
    };
  }

  return {
    run: (call, toolName, input) =>
      turns.run(call, async () => {
        using _call = await calls.acquire(call.signal);
        return await runAlone(call, toolName, input);
      }),
  };
}

function isAction(toolName: string): toolName is keyof typeof actions {
  return Object.hasOwn(actions, toolName);
}

function appOf({ app }: ToolInput): Pick<LookRequest, 'app'> {
  return typeof app === 'string' && app ? { app } : {};
}

async function waitAsAsked(call: TurnCall, { wait_seconds }: ToolInput): Promise<void> {
  const seconds = Math.min(MAX_WAIT_SECONDS, Math.max(0, Number(wait_seconds) || 0));
  if (seconds > 0) await pause(seconds * 1000, call.signal);
}
