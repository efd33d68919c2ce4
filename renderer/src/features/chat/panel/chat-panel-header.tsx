import { useAtomValue } from 'jotai';
import { ChevronLeft, ChevronRight, PanelLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import {
  expandLeftSidebar,
  focusChat,
  focusDocument,
  leftSidebarStateAtom,
  rightSidebarStateAtom,
} from '#renderer/features/layout/layout.ts';
import { hasNoPanelsAtom } from '#renderer/features/panels/panels.ts';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import styles from './chat-panel.module.css';
import { NewChatButton } from './new-chat-button.tsx';

export function ChatPanelHeader({ actions }: { actions?: ReactNode }) {
  const { t } = useTranslation(['chat', 'common']);
  const isMaximized = useAtomValue(rightSidebarStateAtom) === 'maximized';
  const isSidebarClosed = useAtomValue(leftSidebarStateAtom) === 'minimized';
  const hasNoPanels = useAtomValue(hasNoPanelsAtom);
  return (
    <header className={styles.header}>
      {isSidebarClosed && isMaximized && (
        <IconButton
          label={t('common:columns.expandSidebar')}
          icon={<PanelLeft size={16} />}
          onClick={expandLeftSidebar}
        />
      )}
      {!(hasNoPanels && isMaximized) && (
        <IconButton
          label={isMaximized ? t('showDocuments') : t('chatOnly')}
          icon={isMaximized ? <ChevronRight size={16} /> : <ChevronLeft size={16} />}
          onClick={isMaximized ? focusDocument : focusChat}
        />
      )}
      {actions}
      <span className={styles.push} />
      <NewChatButton />
    </header>
  );
}
