import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { LanguageSelector } from '#renderer/shared/components/controls/language-selector.tsx';
import { ProgressBar } from '#renderer/shared/components/feedback/progress-bar.tsx';
import { TorvanMarkIcon } from '#renderer/shared/components/icons/torvan-mark-icon.tsx';
import { downloadPage } from '#renderer/shared/links/download-page.ts';
import { useDocumentTitle } from '#renderer/shared/use-document-title.ts';
import styles from './app-update-page.module.css';
import { type UpdateProgress, useUpdateState } from './use-update-state.ts';

/** Long enough for the browser to come to the front before the application goes. */
const QUIT_DELAY_MS = 1000;

const parameters = new URLSearchParams(location.search);
const version = parameters.get('version') ?? '';
const currentVersion = parameters.get('currentVersion') ?? '';

const putOff = () => void window.torvan.updater.skipUpdate(version);

export function AppUpdatePage() {
  const { t, i18n } = useTranslation(['settings', 'common']);
  const [progress, failDownloadPage] = useUpdateState();
  const [isTroubleshooting, setIsTroubleshooting] = useState(false);
  useDocumentTitle(t('common:documentTitle.update'));

  const openDownloadPage = async () => {
    const result = await window.torvan.app.openExternal(downloadPage(i18n.language));
    if (!result.ok) {
      setIsTroubleshooting(false);
      failDownloadPage();
      return;
    }
    setTimeout(() => void window.torvan.window.forceQuitAll(), QUIT_DELAY_MS);
  };

  return (
    <main data-ui="app-update.root" className={styles.page}>
      <LanguageSelector className={styles.language} />
      <header className={styles.header}>
        <TorvanMarkIcon size={44} />
        <h1>{t('newVersionReleased')}</h1>
        <p>{t('updateRequiredDescription')}</p>
      </header>

      {isTroubleshooting ? (
        <div className={styles.step}>
          <p className={styles.note}>{t('manualDownloadGuide')}</p>
          <Button variant="primary" wide data-ui="app-update.manual-download" onClick={openDownloadPage}>
            {t('openDownloadPage')}
          </Button>
        </div>
      ) : (
        <UpdateStep progress={progress} />
      )}

      <footer className={styles.footer}>
        {progress.state === 'ready' && (
          <Button variant="ghost" size="small" data-ui="app-update.skip" onClick={putOff}>
            {t('updateLater')}
          </Button>
        )}
        <Button
          variant="ghost"
          size="small"
          data-ui="app-update.troubleshooting"
          onClick={() => setIsTroubleshooting(!isTroubleshooting)}
        >
          {isTroubleshooting ? t('back') : t('updateTroubleLink')}
        </Button>
      </footer>
    </main>
  );
}

function UpdateStep({ progress: { state, percent, error } }: { progress: UpdateProgress }) {
  const { t } = useTranslation(['settings', 'common']);
  if (state === 'error' || state === 'download-page-failed') {
    return (
      <div className={styles.step}>
        <div role="alert" className={styles.error}>
          <p>{t(state === 'error' ? 'updateError' : 'managedUpdatesOpenFailed')}</p>
          {error && <p className={styles.reason}>{error}</p>}
        </div>
        <Button variant="primary" wide data-ui="app-update.close-error" onClick={putOff}>
          {t('common:confirm')}
        </Button>
      </div>
    );
  }
  return (
    <div className={styles.step}>
      <dl className={styles.versions}>
        <dt>{t('currentVersionLabel')}</dt>
        <dd>v{currentVersion}</dd>
        <dt>{t('updateVersionLabel')}</dt>
        <dd>v{version}</dd>
      </dl>
      {state === 'downloading' && <Download percent={percent} />}
      {state === 'ready' && (
        <Button
          variant="primary"
          wide
          data-ui="app-update.download-install"
          onClick={() => void window.torvan.updater.downloadAndInstall()}
        >
          {t('downloadAndRestart')}
        </Button>
      )}
      {state === 'installing' && (
        <Button variant="primary" wide loading>
          {t('restarting')}
        </Button>
      )}
    </div>
  );
}

function Download({ percent }: { percent: number }) {
  const { t } = useTranslation('settings');
  const label = t('downloadingProgress', { percent: Math.round(percent) });
  return (
    <div className={styles.download}>
      <ProgressBar percent={percent} label={label} />
      <p aria-hidden="true">{label}</p>
    </div>
  );
}
