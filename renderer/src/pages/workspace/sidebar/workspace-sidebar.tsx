import { useAtomValue } from 'jotai';
import { PanelLeft } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { contextPanelAtom, minimizeLeftSidebar } from '#renderer/features/layout/layout.ts';
import { afterSaving } from '#renderer/features/panels/saving.ts';
import { SessionNotice } from '#renderer/shared/account/session-notice.tsx';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { TorvanLogoIcon } from '#renderer/shared/components/icons/torvan-logo-icon.tsx';
import { LeftSidebarContainer } from '../columns/left-sidebar-container.tsx';
import { resetWorkspace } from '../project/reset-workspace.ts';
import { ChatSlots } from './chat-slots.tsx';
import { SidebarContextPanel } from './context-panels.tsx';
import { ProjectSections } from './project-sections.tsx';
import styles from './sidebar.module.css';
import { SidebarNavigation } from './sidebar-navigation.tsx';
import { UserMenu } from './user-menu.tsx';

export function WorkspaceSidebar() {
  const contextPanel = useAtomValue(contextPanelAtom);
  const goHome = () => void afterSaving(() => resetWorkspace({ resetProjectData: false }));
  return (
    <LeftSidebarContainer>
      {contextPanel && <SidebarContextPanel key={contextPanel} type={contextPanel} />}
      <SidebarHeader onGoHome={goHome} />
      <SidebarNavigation onGoHome={goHome} />
      <ProjectSections />
      <SessionNotice />
      <ChatSlots />
      <UserMenu />
    </LeftSidebarContainer>
  );
}

function SidebarHeader({ onGoHome }: { onGoHome: () => void }) {
  const { t } = useTranslation();
  return (
    <header className={styles.header}>
      {/* What has slid out beside the sidebar stays. */}
      <button type="button" className={styles.logo} data-ignore-outside-click="" onClick={onGoHome}>
        <TorvanLogoIcon width={75} height={20} />
      </button>
      <IconButton
        label={t('columns.collapseSidebar')}
        icon={<PanelLeft size={16} />}
        onClick={minimizeLeftSidebar}
      />
    </header>
  );
}
