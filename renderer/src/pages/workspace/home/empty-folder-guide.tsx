import { useAtomValue } from 'jotai';
import { FolderPlus } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import { projectActions } from '../project/project-actions.ts';
import styles from './home.module.css';
import { TutorialVideoDialog } from './tutorial-video-dialog.tsx';
import { useEmptyFolderAutoRefresh } from './use-empty-folder-auto-refresh.ts';

export function EmptyFolderGuide() {
  const { t, i18n } = useTranslation('content');
  const [isWatching, setIsWatching] = useState(false);
  useEmptyFolderAutoRefresh(useAtomValue(projectIdAtom));
  return (
    <div className={styles.home}>
      <FolderPlus size={40} strokeWidth={1} className={styles.sign} aria-hidden="true" />
      <h1>{t('mainContent.emptyFolderAddTitle')}</h1>
      <p>{t('mainContent.emptyFolderAddDescription')}</p>
      <div className={styles.actions}>
        <Button variant="primary" onClick={() => void projectActions.openCurrentProjectFolder()}>
          {t('mainContent.addFiles')}
        </Button>
        <Button onClick={() => setIsWatching(true)}>{t('mainContent.watchTutorial')}</Button>
      </div>
      <p role="status" className={styles.watching}>
        <Spinner size={12} />
        {t('mainContent.newFilesDetectedAutomatically')}
      </p>
      <TutorialVideoDialog
        open={isWatching}
        onOpenChange={setIsWatching}
        videoSrc={emptyProjectGuideVideo(i18n.language)}
      />
    </div>
  );
}

function emptyProjectGuideVideo(language: string): string {
  return `${buildSettings.assetsBaseUrl}/empty-project-guide/${normalizeLanguage(language)}.mp4`;
}
