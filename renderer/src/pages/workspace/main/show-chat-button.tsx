import { useAtomValue } from 'jotai';
import { PanelRight } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { rightSidebarStateAtom, showChat } from '#renderer/features/layout/layout.ts';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';

/** The way back to a chat that was closed, or for which the window has no room. */
export function ShowChatButton() {
  const { t } = useTranslation();
  if (useAtomValue(rightSidebarStateAtom) !== 'minimized') return null;
  return <IconButton label={t('columns.showChat')} icon={<PanelRight size={16} />} onClick={showChat} />;
}
