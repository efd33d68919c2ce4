/*
 * Shows the sync state and settings of the open project, or a short notice when there is none. The
 * project's interval is either null, which follows the application's, or a number of its own,
 * where 0 means off. `ProjectPollingControl` moves between the two, and the interval control
 * appears only for a number.
 */
import { useAtomValue } from 'jotai';
import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { lastSyncedAtAtom } from '#renderer/features/project/documents.ts';
import { projectIdAtom, projectNameAtom } from '#renderer/features/project/project.ts';
import { Switch } from '#renderer/shared/components/controls/switch.tsx';
import { SMALLEST_POLLING_INTERVAL_SEC } from '#shared/settings/user-settings.ts';
import { Hint } from '../hint.tsx';
import { SettingsEntry, SettingsSection } from '../settings-section.tsx';
import { AutoSyncIntervalControl } from './auto-sync-interval-control.tsx';
import styles from './sync.module.css';
import { SyncRules } from './sync-rules.tsx';
import { DEFAULT_INTERVAL_SEC, useAppSyncSettings, useProjectSyncSettings } from './use-sync-settings.ts';

/** How the open folder is looked at. */
export function ProjectDataSettings() {
  const { t, i18n } = useTranslation('settings');
  const name = useAtomValue(projectNameAtom);
  const lastSyncedAt = useAtomValue(lastSyncedAtAtom);
  const settings = useProjectSyncSettings(useAtomValue(projectIdAtom));
  // Has to come after the hooks above, since React needs the same hooks in the same order on every
  // render, with or without a project.
  if (name === null) return <p className={styles.noProject}>{t('noProject')}</p>;
  return (
    <>
      <SettingsSection title={name}>
        <SettingsEntry label={t('lastSyncTime')}>
          <span className={styles.time}>
            {lastSyncedAt === null
              ? t('notSyncedYet')
              : new Date(lastSyncedAt).toLocaleTimeString(i18n.language)}
          </span>
        </SettingsEntry>
      </SettingsSection>
      <SettingsSection title={t('fileHeader')}>
        <ProjectPollingControl
          projectPollingSec={settings.pollingIntervalSec}
          setPollingIntervalSec={settings.setPollingIntervalSec}
        />
        <SyncRules settings={settings} includeHint={t('projectRulesHint')} />
      </SettingsSection>
    </>
  );
}

interface ProjectPollingControlProps {
  /** Null follows the application's own. */
  projectPollingSec: number | null;
  /**
   * Takes null as well, to give up the project's own interval.
   */
  setPollingIntervalSec: (seconds: number | null) => void;
}

function ProjectPollingControl({ projectPollingSec, setPollingIntervalSec }: ProjectPollingControlProps) {
  const { t } = useTranslation('settings');
  const id = useId();
  const appInterval = useAppSyncSettings().pollingIntervalSec;
  // Compared with null and not by truthiness, because 0 is a choice of the project's own: sync off
  // here, whatever the application does.
  const isFollowing = projectPollingSec === null;
  // Displayed as the note only while the project follows, where it tells what following currently
  // amounts to.
  const appStatus = appInterval > 0 ? t('appSyncStatusOn', { interval: appInterval }) : t('appSyncStatusOff');
  // Where a project starts when it stops following: an application interval of 120 is taken over
  // as 120, one below the minimum is raised to it, and 0 gives the default, so that leaving the
  // application's setting does not start switched off. A number the project had earlier plays no
  // part, since following again replaced it with null.
  const ownInterval =
    appInterval > 0 ? Math.max(SMALLEST_POLLING_INTERVAL_SEC, appInterval) : DEFAULT_INTERVAL_SEC;
  return (
    <>
      <SettingsEntry
        label={t('projectPollingFollowApp')}
        hint={<Hint text={t('projectPollingFollowAppCaption')} />}
        note={isFollowing && appStatus}
        controlId={id}
      >
        <Switch
          id={id}
          checked={isFollowing}
          onChange={(follows) => setPollingIntervalSec(follows ? null : ownInterval)}
        />
      </SettingsEntry>
      {!isFollowing && <AutoSyncIntervalControl value={projectPollingSec} onChange={setPollingIntervalSec} />}
    </>
  );
}
