/*
 * Shows the application-wide sync settings, with reads and writes going through the one object
 * from `useAppSyncSettings`. Builds without `customSyncConfig` get a plain switch, the others an
 * editable interval and the file rules.
 */
import { useTranslation } from 'react-i18next';
import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import { AutoSyncIntervalControl } from './auto-sync-interval-control.tsx';
import { AutoSyncToggle } from './auto-sync-toggle.tsx';
import { SyncRules } from './sync-rules.tsx';
import { useAppSyncSettings } from './use-sync-settings.ts';

/** How all folders are looked at. */
export function AppSyncSettings() {
  const { t } = useTranslation('settings');
  const settings = useAppSyncSettings();
  // Both controls take the same pair, so either branch works on the same stored seconds.
  const interval = { value: settings.pollingIntervalSec, onChange: settings.setPollingIntervalSec };
  if (!buildSettings.customSyncConfig) return <AutoSyncToggle {...interval} />;
  return (
    <>
      <AutoSyncIntervalControl {...interval} />
      <SyncRules settings={settings} includeHint={t('includeRulesHint')} />
    </>
  );
}
