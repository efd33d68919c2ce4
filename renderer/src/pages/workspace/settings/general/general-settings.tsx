/*
 * Lays out the general tab of the settings: language, version, licences, document notifications,
 * account, file sync and company updates. The sections stand beside each other and pass nothing
 * among themselves. The version row draws all it knows from useUpdateCheck, which asks once when
 * the row mounts and again at the press of its button.
 */
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { LanguageSelector } from '#renderer/shared/components/controls/language-selector.tsx';
import { StateLabel } from '#renderer/shared/components/feedback/state-label.tsx';
import { SettingsEntry, SettingsSection } from '../settings-section.tsx';
import { AppSyncSettings } from '../sync/app-sync-settings.tsx';
import { AccountSettings } from './account-settings.tsx';
import { CompanyUpdates } from './company-updates.tsx';
import { ProcessingNotificationSelect } from './processing-notification-select.tsx';
import { useUpdateCheck } from './use-update-check.ts';

export function GeneralSettings() {
  const { t } = useTranslation('settings');
  return (
    <>
      <SettingsSection title={t('app')}>
        <SettingsEntry label={t('language')}>
          <LanguageSelector />
        </SettingsEntry>
        <Version />
        <Licences />
        <ProcessingNotificationSelect />
      </SettingsSection>
      <AccountSettings />
      <SettingsSection title={t('fileHeader')}>
        <AppSyncSettings />
      </SettingsSection>
      <CompanyUpdates />
    </>
  );
}

function Version() {
  const { t } = useTranslation('settings');
  const { update, isChecking, checkForUpdates } = useUpdateCheck();
  // No result is there before the first answer or after a check that threw, so the empty object
  // leaves currentVersion undefined and the label falls back to the loading text.
  const { currentVersion, latestVersion, updateAvailable = false, error } = update ?? {};
  // A result that carries an error proves nothing about being the latest. With currentVersion
  // 1.0.0, updateAvailable false and an error of "no feed", the row shows v1.0.0 without the
  // badge.
  const isLatest = update && !error && !updateAvailable;
  return (
    <SettingsEntry
      label={
        <>
          {currentVersion ? `${t('currentVersion')} v${currentVersion}` : t('loadingVersionInfo')}{' '}
          {isLatest && <StateLabel>{t('latestVersion')}</StateLabel>}
        </>
      }
      note={updateAvailable && latestVersion && t('newVersionAvailable', { version: latestVersion })}
    >
      <Button size="small" data-ui="settings.check-updates" loading={isChecking} onClick={checkForUpdates}>
        {t(updateAvailable ? 'update' : 'checkForUpdates')}
      </Button>
    </SettingsEntry>
  );
}

function Licences() {
  const { t } = useTranslation('settings');
  const open = async () => {
    // A rejected call becomes undefined here, so it and an answer whose ok is false end in the
    // same toast.
    const answer = await window.torvan.app.openThirdPartyNotices().catch(() => undefined);
    if (!answer?.ok) toast.error(t('openSourceLicensesOpenFailed'));
  };
  return (
    <SettingsEntry label={t('openSourceLicenses')} data-ui="settings.open-source-licenses">
      <Button size="small" data-ui="settings.open-source-licenses-open" onClick={() => void open()}>
        {t('openSourceLicensesOpen')}
      </Button>
    </SettingsEntry>
  );
}
