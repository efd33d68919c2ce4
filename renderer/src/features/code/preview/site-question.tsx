import { Globe } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import styles from './preview-panel.module.css';

/** Asks whether the page in the preview may connect to sites on the internet. */
export function SiteQuestion({ onAllowed }: { onAllowed: () => void }) {
  const { t } = useTranslation('code');
  const [sites, setSites] = useState<string[]>([]);
  useEffect(() => window.torvan.code.setListener('previewSites', setSites), []);

  if (sites.length === 0) return null;
  const allow = async () => {
    const answer = await window.torvan.code.allowPreviewSites(sites);
    if (!answer.ok) return;
    setSites([]);
    onAllowed();
  };
  return (
    <div data-ui="code.preview.sites" role="alert" className={styles.question}>
      <Globe size={14} aria-hidden="true" />
      <p>{t('preview.sites', { sites: sites.join(', ') })}</p>
      <Button size="small" onClick={() => void allow()}>
        {t('preview.allowSites')}
      </Button>
    </div>
  );
}
