import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import { downloadPage } from '#renderer/shared/links/download-page.ts';
import { SettingsSection } from '../settings-section.tsx';

/** Where new versions come from if a company runs the service itself; elsewhere nothing. */
export function CompanyUpdates() {
  const { t, i18n } = useTranslation('settings');
  if (buildSettings.onPremisesUpdateOrigin === null) return null;
  const open = async () => {
    const answer = await window.torvan.app.openExternal(downloadPage(i18n.language)).catch(() => undefined);
    if (!answer?.ok) toast.error(t('managedUpdatesOpenFailed'));
  };
  return (
    <SettingsSection title={t('managedUpdatesTitle')} introduction={t('managedUpdatesHelp')}>
      <Button size="small" onClick={() => void open()}>
        {t('managedUpdatesDownloads')}
      </Button>
    </SettingsSection>
  );
}
