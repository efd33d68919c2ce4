/*
 * Shows the Kelbrin and Notion cards in one section; each card brings its own connection state,
 * and they share only the cached list of integrations.
 */
import { useTranslation } from 'react-i18next';
import { SettingsSection } from '../settings-section.tsx';
import { KelbrinConnectionCard } from './kelbrin-connection-card.tsx';
import { NotionConnectionCard } from './notion-connection-card.tsx';

export function IntegrationsSettings() {
  const { t } = useTranslation('settings');
  return (
    <SettingsSection title={t('externalAppIntegrations')} introduction={t('integrationsDescription')}>
      <KelbrinConnectionCard />
      <NotionConnectionCard />
    </SettingsSection>
  );
}
