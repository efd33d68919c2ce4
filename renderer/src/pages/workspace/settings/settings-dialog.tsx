/*
 * Renders the settings as a vertical set of tabs, where the same filtered array yields both the
 * tab buttons and the panels, so a tab and its content come and go together. The chosen id is held
 * in local state and handed to the controlled tabs root, with the general tab standing in when the
 * chosen one is not on offer. Each panel has its own error boundary, so a section that throws
 * leaves the navigation and the way back working.
 */
import {
  ArrowLeft,
  ArrowUpRight,
  Bell,
  Blocks,
  Bot,
  Database,
  type LucideIcon,
  Monitor,
  Server,
  Settings,
  Users,
} from 'lucide-react';
import { Tabs } from 'radix-ui';
import { type ComponentType, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ComputerUseSettings } from '#renderer/features/computer-use/settings/computer-use-settings.tsx';
import { useAuth } from '#renderer/shared/account/use-auth.ts';
import { ErrorBoundary } from '#renderer/shared/components/feedback/error-boundary.tsx';
import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import { AgentSettings } from './agent/agent-settings.tsx';
import { useInstructions } from './agent/instructions-api.ts';
import { DatabaseSettings } from './databases/database-settings.tsx';
import { GeneralSettings } from './general/general-settings.tsx';
import { IntegrationsSettings } from './integrations/integrations-settings.tsx';
import { NotificationSettings } from './notifications/notification-settings.tsx';
import styles from './settings-dialog.module.css';
import { ProjectDataSettings } from './sync/project-data-settings.tsx';

interface SettingsTab {
  id: string;
  /**
   * A closed set of translation keys lets a mistyped label fail type checking. The part before the
   * colon names the namespace, so a key from a further one also needs that namespace in the
   * `useTranslation` call of `SettingsTabButton`.
   */
  label:
    | 'settings:general'
    | 'settings:agent.title'
    | 'settings:notifications.tab'
    | 'settings:integrations'
    | 'settings:database.title'
    | 'settings:dataManagement'
    | 'browser:settings.computerTitle';
  icon: LucideIcon;
  /**
   * Rendered without props, so a section has to fetch its own state through hooks.
   */
  content: ComponentType;
}

const tabs: readonly SettingsTab[] = [
  { id: 'general', label: 'settings:general', icon: Settings, content: GeneralSettings },
  { id: 'agent', label: 'settings:agent.title', icon: Bot, content: AgentSettings },
  { id: 'notifications', label: 'settings:notifications.tab', icon: Bell, content: NotificationSettings },
  { id: 'integrations', label: 'settings:integrations', icon: Blocks, content: IntegrationsSettings },
  { id: 'databases', label: 'settings:database.title', icon: Server, content: DatabaseSettings },
  { id: 'computer', label: 'browser:settings.computerTitle', icon: Monitor, content: ComputerUseSettings },
];
/**
 * Stands apart from `tabs` because it joins the list, at its end, only in builds with
 * `customSyncConfig`.
 */
const projectTab: SettingsTab = {
  id: 'project',
  label: 'settings:dataManagement',
  icon: Database,
  content: ProjectDataSettings,
};

export function SettingsDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation(['settings', 'common']);
  // Undefined without a user or a team plan; neither role comparison below then holds, and the
  // team button is left out.
  const role = useAuth().user?.team_plan?.my_role;
  const { isOffered } = useInstructions();
  const [chosen, setChosen] = useState('general');
  // The agent tab is recognised by its component, not by its id, so wrapping `AgentSettings` in
  // the `tabs` array would make this filter miss it.
  const shownTabs = [...tabs, ...(buildSettings.customSyncConfig ? [projectTab] : [])].filter(
    (tab) => tab.content !== AgentSettings || isOffered,
  );
  // The offer can change while the dialog is open. If 'agent' is chosen and `isOffered` turns
  // false, 'general' is shown, yet `chosen` keeps 'agent' and the tab comes back with the offer.
  // The fallback relies on 'general' passing the filter.
  const isShown = shownTabs.some(({ id }) => id === chosen);
  return (
    <Tabs.Root
      value={isShown ? chosen : 'general'}
      onValueChange={setChosen}
      orientation="vertical"
      className={styles.settings}
    >
      <nav className={styles.column}>
        <button type="button" className={`${styles.entry} ${styles.back}`} onClick={onClose}>
          <ArrowLeft size={16} aria-hidden="true" />
          {t('back')}
        </button>
        <Tabs.List aria-label={t('common:settings')}>
          {shownTabs.map((tab) => (
            <SettingsTabButton key={tab.id} tab={tab} />
          ))}
        </Tabs.List>
        {(role === 'owner' || role === 'admin') && (
          <button
            type="button"
            className={`${styles.entry} ${styles.team}`}
            onClick={() => void window.torvan.app.openTeamAdminWindow()}
          >
            <Users size={16} aria-hidden="true" />
            {t('memberAndPlanManagement')}
            <ArrowUpRight size={12} aria-hidden="true" />
          </button>
        )}
      </nav>
      {shownTabs.map(({ id, content: Content }) => (
        <Tabs.Content key={id} value={id} className={styles.content}>
          <ErrorBoundary name={`settings-${id}`}>
            <Content />
          </ErrorBoundary>
        </Tabs.Content>
      ))}
    </Tabs.Root>
  );
}

function SettingsTabButton({ tab: { id, label, icon: Icon } }: { tab: SettingsTab }) {
  const { t } = useTranslation(['settings', 'browser']);
  return (
    <Tabs.Trigger value={id} className={styles.entry}>
      <Icon size={16} aria-hidden="true" />
      {t(label)}
    </Tabs.Trigger>
  );
}
