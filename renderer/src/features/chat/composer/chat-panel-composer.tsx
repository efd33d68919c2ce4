/*
 * Binds the shared question field to the chatWindow composer and holds back sending until the
 * viewed conversation has loaded.
 */
import { useTranslation } from 'react-i18next';
import { QuickActionModeChip } from '../quick-actions/quick-action-mode-chip.tsx';
import { ComposerView } from './composer-view.tsx';

export function ChatPanelComposer() {
  const { t } = useTranslation('chat');
  return (
    <ComposerView contextKey="chatWindow" placeholder={t('searchPlaceholder')} includeHistoryLoading>
      <QuickActionModeChip />
    </ComposerView>
  );
}
