import { CloudOff } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';
import styles from './status.module.css';

/** What there is to do while the service does not answer: nothing, or to try whether it does. */
export function PausedNote() {
  const { t } = useTranslation();
  const [isTrying, setIsTrying] = useState(false);
  const retry = async () => {
    const projectId = pageStore.get(projectIdAtom);
    if (projectId === null) return;
    setIsTrying(true);
    // When the service answers, the main process resumes all jobs.
    await window.torvan.docSync.requestDocumentRefresh(projectId);
    setIsTrying(false);
  };
  return (
    <div className={styles.paused}>
      <p>{t('processingStatus.pausedNote')}</p>
      <Button size="small" loading={isTrying} onClick={() => void retry()}>
        {t('retry')}
      </Button>
    </div>
  );
}

/** For as long as the service has not told anything of the folder's documents. */
export function PausedCard() {
  const { t } = useTranslation();
  return (
    <section className={styles.card} data-ui="document-processing.card">
      <header className={styles.head}>
        <CloudOff size={16} aria-hidden="true" />
        <span role="status" className={styles.title}>
          {t('processingStatus.pausedTitle')}
        </span>
      </header>
      <PausedNote />
    </section>
  );
}
