import { useTranslation } from 'react-i18next';
import { composers } from '#renderer/features/composer/composer.ts';
import { ComposerView } from './composer-view.tsx';

/** The question field of the home. `onShowChat` brings the chat forward, where the conversation goes on. */
export function HomeComposer({ onShowChat }: { onShowChat(): void }) {
  const { t } = useTranslation('content');
  return (
    <ComposerView
      contextKey="home"
      id="home-input-textarea"
      placeholder={t('mainContent.searchPlaceholder')}
      afterSubmit={onShowChat}
      onRetain={composers.chatWindow.setDocument}
    />
  );
}
