import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { areaLog } from '#shared/log/area-log.ts';
import type { RunRequest, ToolCall, ToolCallReport } from '#shared/service-api/runs.ts';
import { type AwaitingCall, setAwaiting } from './awaiting-calls.ts';

const log = areaLog('CHAT');

type ToolResult = Extract<ToolCallReport, { result: unknown }>['result'];
type ReportStatus = (status: 'running' | 'awaiting_user', reason?: string) => void;

/** Runs the tools of one family on the user's machine. */
export interface ToolExecutor {
  /** What the tools can do at the moment. Undefined if they can't be used. */
  capability(): Promise<Record<string, unknown> | undefined>;
  run(call: ToolCall, report: ReportStatus): Promise<ToolResult>;
  /** Shows the question that a call asks the user. Leave it out if the chat itself shows such questions. */
  showQuestion?(callId: string): void;
  /** Called when the run has ended. `done` is true if the agent has completed its work. */
  release(conversationId: string, done: boolean): void;
}

/** Why a call waits that nobody has to allow: the user works there at the moment. */
const TAKEN_OVER = 'user_paused';
/** Why a call waits until its user has signed in. */
const SIGN_IN = 'login';

const executors = new Map<string, ToolExecutor>();

/** Registers the tools whose names begin with this family name. */
export function registerToolExecutor(name: string, executor: ToolExecutor): () => void {
  executors.set(name, executor);
  return () => {
    if (executors.get(name) === executor) executors.delete(name);
  };
}

export async function clientTools(): Promise<RunRequest['client_tools']> {
  const offers = await Promise.all(
    [...executors].map(async ([name, executor]) => {
      const capability = await executor.capability().catch(() => undefined);
      return capability ? [[name, capability] as const] : [];
    }),
  );
  return Object.fromEntries(offers.flat());
}

export function canShowQuestion({ family }: AwaitingCall): boolean {
  return executors.get(family)?.showQuestion !== undefined;
}

export function showQuestion({ family, callId }: AwaitingCall): void {
  executors.get(family)?.showQuestion?.(callId);
}

/** Runs a tool and always reports a result, because the service waits for one. */
export async function runTool(call: ToolCall): Promise<void> {
  const path = `/core/tasks/${call.task_id}/tool-calls/${call.call_id}`;
  const report = (body: ToolCallReport) => rendererApiClient.post(path, body);
  let isOver = false;
  let reported: Promise<unknown> = Promise.resolve();
  // Reported one after the other, because the service's time limit depends on the last status.
  const reportStatus: ReportStatus = (status, reason) => {
    const isAwaiting = status === 'awaiting_user' && reason !== TAKEN_OVER;
    if (!isOver) setAwaiting(call, isAwaiting, reason === SIGN_IN);
    reported = reported
      .then(() => isOver || report({ status, reason }))
      .catch((error) => log.warn('도구 상태 보고 실패', error));
  };
  const stopWatching = whenPageCloses(() => {
    void rendererApiClient.post(path, { result: PAGE_CLOSED }, { keepalive: true });
  });
  const result = await execute(call, reportStatus);
  stopWatching();
  isOver = true;
  setAwaiting(call, false);
  await report({ result }).catch((error) => log.warn('도구 결과 보고 실패', error));
}

const PAGE_CLOSED: ToolResult = {
  ok: false,
  error: { code: 'page_closed', message: 'The window was closed or reloaded during the call' },
};

function whenPageCloses(callback: () => void): () => void {
  addEventListener('pagehide', callback);
  return () => removeEventListener('pagehide', callback);
}

export function releaseTools(conversationId: string, done: boolean): void {
  for (const executor of executors.values()) executor.release(conversationId, done);
}

async function execute(call: ToolCall, reportStatus: ReportStatus): Promise<ToolResult> {
  const [family = ''] = call.tool_name.split('_');
  const executor = executors.get(family);
  if (!executor) {
    return { ok: false, error: { code: 'unknown_tool', message: `Torvan has no tool "${call.tool_name}"` } };
  }
  try {
    return await executor.run(call, reportStatus);
  } catch (error) {
    return { ok: false, error: { code: 'failed', message: String(error) } };
  }
}
