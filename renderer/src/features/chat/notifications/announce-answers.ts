import i18next from 'i18next';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { readSetting } from '#renderer/shared/config/page-config.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { Message } from '#shared/service-api/conversations.ts';
import { getConversation } from '../conversations/conversation-api.ts';
import type { AnswerError } from '../run/answer.ts';
import type { TaskCompletionPlugin } from '../run/asking/follow-task.ts';
import { getRun } from '../run/chat-runs.ts';
import { registerStreamPlugin } from '../run/stream-plugins.ts';

/** After these its user knows, or the service still writes the answer. */
const quietErrors: readonly (AnswerError | undefined)[] = ['canceled', 'aborted', 'lost'];

interface EndedAnswer {
  conversationId: string;
  projectId: number | null;
  taskId: string | undefined;
  hasFailed: boolean;
}

/** Tells on the desktop that an answer has ended while people work in another window. */
export function announceAnswers(): () => void {
  /** The project of each running answer, which its user may leave. */
  const projects = new Map<string, number | null>();
  return registerStreamPlugin({
    onRunStart({ conversationId }) {
      projects.set(conversationId, pageStore.get(projectIdAtom));
    },
    handleEvent: () => false,
    onRunFinally({ conversationId }) {
      const projectId = projects.get(conversationId) ?? null;
      projects.delete(conversationId);
      const { aiMessage, taskId } = getRun(conversationId) ?? {};
      const error = aiMessage?.errorType;
      if (!quietErrors.includes(error)) {
        void announce({ conversationId, projectId, taskId, hasFailed: error !== undefined });
      }
      return { refetchConversationsType: 'active' };
    },
  });
}

/** The same for an answer whose connection broke before it was complete. */
export const announceFollowedAnswer: TaskCompletionPlugin = {
  async onTaskCompleted({ conversationId, task }) {
    const projectId = pageStore.get(projectIdAtom);
    await announce({ conversationId, projectId, taskId: task.task_id, hasFailed: false });
  },
};

async function announce({ conversationId, projectId, taskId, hasFailed }: EndedAnswer): Promise<void> {
  if (document.hasFocus()) return;
  if (!(await readSetting('notification.answerComplete'))) return;
  const { title, messages = [] } = (await getConversation(conversationId).catch(() => undefined)) ?? {};
  const answer = hasFailed ? undefined : messages.findLast(({ role }) => role === 'assistant');
  // Scheduled tasks have notifications of their own.
  if (answer?.scheduled_run) return;
  const t = i18next.getFixedT(null, 'settings', 'answerNotification');
  const { heading, detail } = describe(answer);
  const conversation = title || t('untitled');
  void window.torvan.app.showConversationNotification({
    title: heading,
    body: detail ? t('body', { conversation, detail }) : conversation,
    target: { conversationId, projectId },
    key: taskId && `answer:${taskId}`,
  });
}

/** Nothing of the answer itself, which may be confidential. */
function describe(answer: Message | undefined): { heading: string; detail?: string } {
  const t = i18next.getFixedT(null, 'settings', 'answerNotification');
  if (!answer || answer.interrupted) return { heading: t('failedTitle'), detail: t('retry') };
  const { artifacts: [file, ...others] = [], duration_ms: duration } = answer;
  if (file) {
    const { filename: name } = file;
    const detail = others.length > 0 ? t('moreFiles', { name, rest: others.length }) : name;
    return { heading: t('filesTitle'), detail };
  }
  return {
    heading: t('completedTitle'),
    detail: duration === undefined ? undefined : durationText(duration),
  };
}

function durationText(milliseconds: number): string {
  const t = i18next.getFixedT(null, 'settings', 'answerNotification.duration');
  const total = Math.max(1, Math.round(milliseconds / 1000));
  const [hours, minutes, seconds] = [Math.floor(total / 3600), Math.floor(total / 60) % 60, total % 60];
  if (hours > 0) return t('hours', { hours, minutes });
  return minutes > 0 ? t('minutes', { minutes, seconds }) : t('seconds', { seconds });
}
