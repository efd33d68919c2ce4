import { useTranslation } from 'react-i18next';
import { SettingsSection } from '../settings-section.tsx';
import styles from './integrations.module.css';
import { KelbrinConnectionCard } from './kelbrin-connection-card.tsx';
import { NotionConnectionCard } from './notion-connection-card.tsx';

export function IntegrationsSettings() {
  const { t } = useTranslation('settings');
  return (
    <SettingsSection title={t('externalAppIntegrations')}>
      <p className={styles.introduction}>{t('integrationsDescription')}</p>
      <KelbrinConnectionCard />
      <NotionConnectionCard />
    </SettingsSection>
  );
}
