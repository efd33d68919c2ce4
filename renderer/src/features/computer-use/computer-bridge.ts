import {
  registerApprovalDecider,
  setApprovalSourceItems,
} from '#renderer/features/chat/approvals/approval-registry.ts';
import { setConversationStatusLine } from '#renderer/features/chat/panel/conversation-status.ts';
import { registerToolExecutor, type ToolExecutor } from '#renderer/features/chat/run/tool-executors.ts';
import { fetchRendering } from '#renderer/features/viewers/rendering/fetch-rendering.ts';
import { dataOf } from '#renderer/shared/errors/ipc-failure.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { ComputerApprovalCard } from '#shared/computer-use/approval-cards.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { toApprovalCard } from './approval-card.tsx';
import { ComputerStatusLine } from './computer-status-line.tsx';
import { computerUseStateAtom } from './run-state.ts';
import { waitReasonFor } from './wait-reason.ts';

const log = areaLog('COMPUTER_USE');

const SOURCE = 'computer';

/** Connects the chat with computer control: passes tool calls to the main process, and its questions to the user. */
export function ComputerBridge(): () => void {
  const { computerUse } = window.torvan;
  let cards: readonly ComputerApprovalCard[] | undefined;
  /** One for each running call: reports to the service whether it waits for the user. */
  const callReports = new Set<() => void>();
  /** By the id of the conversation. Aborted when its run ends. */
  const runs = new Map<string, AbortController>();
  const reportCalls = () => {
    for (const report of callReports) report();
  };
  const takeCards = (latest: readonly ComputerApprovalCard[]) => {
    cards = latest;
    setApprovalSourceItems(SOURCE, latest.map(toApprovalCard));
    reportCalls();
  };

  const run: ToolExecutor['run'] = async (call, report) => {
    const conversationId = String(call.conversation_id);
    const turnId = call.task_id || `conversation-${conversationId}`;
    const reportCall = () => {
      const reason = waitReasonFor(turnId, cards ?? [], pageStore.get(computerUseStateAtom));
      if (reason) report('awaiting_user', reason);
      else report('running');
    };
    callReports.add(reportCall);
    reportCall();
    const running = runs.get(conversationId) ?? new AbortController();
    runs.set(conversationId, running);
    const { signal } = running;
    try {
      const download = call.download && (await fetchFile(call.download, signal));
      signal.throwIfAborted();
      const answer = await computerUse.runTool({
        turnId,
        conversationId,
        callId: call.call_id,
        toolName: call.tool_name,
        input: call.input ?? {},
        ...(download && { download }),
      });
      if (answer.ok) return answer.data;
      log.error('도구 호출 실패', answer.error);
      const message = '앱의 컴퓨터 조작 실행기를 부르지 못했다.';
      return { ok: false, error: { code: 'failed', message } };
    } finally {
      callReports.delete(reportCall);
    }
  };

  const stops = [
    () => takeCards([]),
    computerUse.setListener('approvalsChanged', takeCards),
    computerUse.setListener('stateChanged', (state) => {
      pageStore.set(computerUseStateAtom, state);
      reportCalls();
    }),
    registerApprovalDecider(SOURCE, async (id, decision) => dataOf(await computerUse.decide(id, decision))),
    registerToolExecutor(SOURCE, {
      run,
      capability: async () => {
        const answer = await computerUse.capability();
        return (answer.ok && answer.data) || undefined;
      },
      release(conversationId, done) {
        runs.get(conversationId)?.abort();
        runs.delete(conversationId);
        void computerUse.releaseConversation(conversationId, done);
      },
    }),
    setConversationStatusLine(ComputerStatusLine),
  ];
  void computerUse.approvals().then((answer) => {
    // Unless newer ones have arrived in the meantime.
    if (answer.ok && !cards) takeCards(answer.data ?? []);
  });

  return joinStops(stops);
}

/** Returns undefined if the file can't be loaded. The tool then fails with a message of its own. */
async function fetchFile(address: string, signal: AbortSignal): Promise<Uint8Array | undefined> {
  const answer = await fetchRendering(address, { signal }).catch(() => undefined);
  return answer?.ok ? new Uint8Array(await answer.arrayBuffer()) : undefined;
}
