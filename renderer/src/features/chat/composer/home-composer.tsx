import { type FocusEvent, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { composers, type InputDocument } from '#renderer/features/composer/composer.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { ComposerView } from './composer-view.tsx';

const { home, chatWindow } = composers;

/** The question field of the home. `onShowChat` brings the chat forward, where the conversation goes on. */
export function HomeComposer({ onShowChat }: { onShowChat(): void }) {
  const { t } = useTranslation('content');
  /** What was sent last. It is taken out of the field right after that. */
  const sent = useRef<InputDocument>(undefined);
  /** What is typed before the chat has the keyboard belongs to the next question. */
  const takeAlong = ({ relatedTarget }: FocusEvent) => {
    if (!sent.current || relatedTarget === null) return;
    const isNew = pageStore.get(home.documentAtom) !== sent.current && !home.isEmpty();
    sent.current = undefined;
    if (!isNew) return;
    chatWindow.append(home.takeOut().document);
    chatWindow.requestFocusAtEnd();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears where the keyboard goes.
    <div onBlur={takeAlong}>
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
