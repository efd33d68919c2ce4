import i18next from 'i18next';
import { toast } from 'sonner';
import { type AwaitingCall, awaitingCallsAtom } from '#renderer/features/chat/run/awaiting-calls.ts';
import { showQuestion } from '#renderer/features/chat/run/tool-executors.ts';
import { rightSidebarStateAtom } from '#renderer/features/layout/layout.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { workspaceModeAtom } from '#renderer/features/layout/workspace-mode.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { openConversationTarget } from '#renderer/features/scheduled-jobs/access/open-conversation-target.ts';
import { readSetting } from '#renderer/shared/config/page-config.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

/** Tells of the agent's questions where their conversation is out of sight, and leads there. */
export function announceAwaiting(): () => void {
  const { get } = pageStore;
  /** The project of each call, which may have been left since. */
  const projects = new Map<string, number | null>();
  const toasts = new Set<string>();

  const update = () => {
    const calls = get(awaitingCallsAtom);
    for (const call of calls) {
      if (projects.has(call.callId)) continue;
      projects.set(call.callId, get(projectIdAtom));
      // Somebody who works in another window, or in another application, sees nothing of this one.
      if (!document.hasFocus()) void notify(call, get(projectIdAtom));
    }
    for (const callId of projects.keys())
      if (!calls.some((call) => call.callId === callId)) projects.delete(callId);

    const unseen = calls.filter(({ conversationId }) => !isOnView(conversationId));
    for (const id of toasts) {
      if (unseen.some(({ callId }) => callId === id)) continue;
      toasts.delete(id);
      toast.dismiss(id);
    }
    for (const call of unseen) {
      if (toasts.has(call.callId)) continue;
      toasts.add(call.callId);
      const open = () => {
        const projectId = projects.get(call.callId) ?? null;
        if (openConversationTarget({ conversationId: call.conversationId, projectId })) showQuestion(call);
      };
      const { title, action } = describe(call);
      toast.info(title, {
        id: call.callId,
        duration: Number.POSITIVE_INFINITY,
        action: { label: action, onClick: open },
      });
    }
  };
  const isOnView = (conversationId: string) =>
    get(workspaceModeAtom) === 'chat' &&
    get(rightSidebarStateAtom) !== 'minimized' &&
    get(viewingChatIdAtom) === conversationId;

  const atoms = [awaitingCallsAtom, viewingChatIdAtom, workspaceModeAtom, rightSidebarStateAtom];
  const stops = atoms.map((atom) => pageStore.sub(atom, update));
  return joinStops(stops);
}

async function notify(call: AwaitingCall, projectId: number | null): Promise<void> {
  if (!(await readSetting('notification.approval'))) return;
  const { callId, conversationId } = call;
  const { title, action } = describe(call);
  void window.torvan.app.showConversationNotification({
    title,
    body: action,
    target: { conversationId, projectId },
    key: `awaiting:${callId}`,
  });
}

function describe({ isSignIn }: AwaitingCall): { title: string; action: string } {
  return isSignIn
    ? {
        title: i18next.t('browser:notification.loginTitle'),
        action: i18next.t('scheduledJobs:actions.openConversation'),
      }
    : {
        title: i18next.t('browser:notification.approvalTitle'),
        action: i18next.t('browser:bar.showApproval'),
      };
}
