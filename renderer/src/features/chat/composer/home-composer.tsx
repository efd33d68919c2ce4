import { useAtomValue } from 'jotai';
import { type FocusEvent, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { composers, type InputDocument } from '#renderer/features/composer/composer.ts';
import { rightSidebarStateAtom } from '#renderer/features/layout/layout.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { viewedRunAtom } from '../run/chat-runs.ts';
import { leaveNewChat } from '../run/waiting/line.ts';
import styles from './composer.module.css';
import { ComposerView } from './composer-view.tsx';
import { WaitingList } from './waiting-list.tsx';

const { home, chatWindow } = composers;

/** The question field of the home screen. `onShowChat` shows the chat, where the conversation continues. */
export function HomeComposer({ onShowChat }: { onShowChat(): void }) {
  const { t } = useTranslation('content');
  const isOnView = useAtomValue(rightSidebarStateAtom) === 'minimized';
  const newChat = useAtomValue(viewedRunAtom);
  useEffect(() => {
    if (isOnView && newChat) leaveNewChat();
  }, [isOnView, newChat]);
  /** The last question that was sent. It is removed from the field right after that. */
  const sent = useRef<InputDocument>(undefined);
  /** Moves text that was typed after sending to the chat's field, once that has the focus. */
  const takeAlong = ({ relatedTarget }: FocusEvent) => {
    if (!sent.current || relatedTarget === null) return;
    const isNew = pageStore.get(home.documentAtom) !== sent.current && !home.isEmpty();
    sent.current = undefined;
    if (!isNew) return;
    chatWindow.append(home.takeOut().document);
    chatWindow.requestFocusAtEnd();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only observes the focus.
    <div className={styles.homePlace} onBlur={takeAlong}>
      {isOnView && <WaitingList onShowChat={onShowChat} />}
      <ComposerView
        contextKey="home"
        id="home-input-textarea"
        placeholder={t('mainContent.searchPlaceholder')}
        afterSubmit={() => {
          sent.current = pageStore.get(home.documentAtom);
          onShowChat();
        }}
        onRetain={chatWindow.setDocument}
      />
    </div>
  );
}
