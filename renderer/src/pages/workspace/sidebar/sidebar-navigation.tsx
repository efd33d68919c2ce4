import { useAtom, useAtomValue } from 'jotai';
import { Calendar, House } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { contextPanelAtom, rightSidebarStateAtom } from '#renderer/features/layout/layout.ts';
import { activePanelAtom, hasNoPanelsAtom } from '#renderer/features/panels/panels.ts';
import { scheduledJobsUnseenCountAtom } from '#renderer/features/scheduled-jobs/access/scheduled-inbox.ts';
import { openScheduledJobs } from '#renderer/features/scheduled-jobs/scheduled-jobs-panel.tsx';
import { type ContextPanelType, contextPanels } from './context-panels.tsx';
import styles from './sidebar.module.css';
import { SidebarNavItem } from './sidebar-nav-item.tsx';

/** Marks what its user sees. */
export function SidebarNavigation({ onGoHome }: { onGoHome: () => void }) {
  const { t } = useTranslation();
  const [contextPanel, setContextPanel] = useAtom(contextPanelAtom);
  const hasNoPanels = useAtomValue(hasNoPanelsAtom);
  const isChatHidden = useAtomValue(rightSidebarStateAtom) === 'minimized';
  const isScheduled = useAtomValue(activePanelAtom)?.type === 'scheduled-jobs';
  const unseenRuns = useAtomValue(scheduledJobsUnseenCountAtom) ?? 0;

  const goHome = () => {
    setContextPanel(null);
    onGoHome();
  };
  const goToScheduledJobs = () => {
    setContextPanel(null);
    openScheduledJobs();
  };
  return (
    <div className={styles.navigation}>
      <SidebarNavItem
        name={t('navigation.home')}
        icon={House}
        isSelected={hasNoPanels && isChatHidden && contextPanel === null}
        dataUi="workspace-sidebar.nav-home"
        onClick={goHome}
      />
      {(Object.keys(contextPanels) as ContextPanelType[]).map((type) => (
        <SidebarNavItem
          key={type}
          name={t(`navigation.${type}`)}
          icon={contextPanels[type].icon}
          isSelected={contextPanel === type}
          dataUi={`workspace-sidebar.nav-${type}`}
          onClick={() => setContextPanel(contextPanel === type ? null : type)}
        />
      ))}
      <SidebarNavItem
        name={t('navigation.scheduled')}
        icon={Calendar}
        isSelected={isScheduled && contextPanel === null}
        badge={unseenRuns}
        dataUi="workspace-sidebar.nav-scheduled"
        onClick={goToScheduledJobs}
      />
    </div>
  );
}
