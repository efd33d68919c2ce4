import { useQuery } from '@tanstack/react-query';
import { atom, useAtomValue } from 'jotai';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { chatRunsAtom, isLive } from '#renderer/features/chat/run/chat-runs.ts';
import { conversationTasksAtom, isAtWork } from '#renderer/features/chat/run/conversation-tasks.ts';
import { viewedQueueAtom } from '#renderer/features/chat/run/viewed-queue.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { openConversationTarget } from '#renderer/features/scheduled-jobs/access/open-conversation-target.ts';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { Menu } from '#renderer/shared/components/menu/menu.tsx';
import type { ChatSlots as Slots } from '#shared/service-api/conversations.ts';
import styles from './sidebar.module.css';

const POLL_INTERVAL_MS = 5000;

/** Changes when an answer begins or ends, as far as this page knows. */
const answeredAtom = atom((get) =>
  [
    ...[...get(chatRunsAtom)].filter(([, run]) => isLive(run)),
    ...[...get(conversationTasksAtom)].filter(([, task]) => isAtWork(task)),
  ]
    .map(([id]) => id)
    .join(),
);

/** Which conversations are being answered, while there can be no more of them. */
export function ChatSlots() {
  const { t } = useTranslation(['project', 'chat']);
  const answered = useAtomValue(answeredAtom);
  const place = useAtomValue(viewedQueueAtom)?.position;
  const projectId = useAtomValue(projectIdAtom);
  const buttonRef = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const { data } = useQuery({
    queryKey: ['chat-slots', answered, place],
    queryFn: () => rendererApiClient.get<Slots>('/core/chat-slots'),
    enabled: answered !== '',
    placeholderData: (before) => before,
    retry: false,
    // Other windows ask, too. Services without slots are not asked again.
    refetchInterval: ({ state }) => !state.error && POLL_INTERVAL_MS,
  });
  if (answered === '' || !data || data.conversations.length < data.limit) return null;
  const used = data.conversations.length;
  return (
    <>
      <button
        ref={buttonRef}
        type="button"
        className={styles.slots}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        {t('project:chatSlots')}
        <span>
          <b>{used}</b> / {data.limit}
        </span>
      </button>
      <Menu
        open={isOpen}
        onClose={() => setIsOpen(false)}
        triggerRef={buttonRef}
        side="top"
        label={t('project:chatSlots')}
        anchor={buttonRef.current?.getBoundingClientRect() ?? { x: 0, y: 0 }}
        items={data.conversations.map(({ id, title, project_id }) => ({
          type: 'item',
          key: String(id),
          label: title || t('chat:noTitle'),
          disabled: project_id !== projectId,
          onSelect: () => openConversationTarget({ conversationId: String(id), projectId: project_id }),
        }))}
      />
    </>
  );
}
