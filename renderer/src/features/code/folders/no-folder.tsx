import { FolderCode, FolderOpen, FolderPlus } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import type { FolderActions } from './folder-column.tsx';
import styles from './no-folder.module.css';

interface NoFolderProps extends FolderActions {
  headerLeft: ReactNode;
  headerRight: ReactNode;
}

/** Shown in place of a session until a folder is opened. */
export function NoFolder({ headerLeft, headerRight, onOpenFolder, onNewFolder }: NoFolderProps) {
  const { t } = useTranslation('code', { keyPrefix: 'folder' });
  return (
    <main data-ui="code.folder.empty" className={styles.screen}>
      <header className={styles.header}>
        {headerLeft}
        <span />
        {headerRight}
      </header>
      <FolderCode size={32} strokeWidth={1.25} aria-hidden="true" />
      <h1>{t('emptyTitle')}</h1>
      <p>{t('emptyBody')}</p>
      <div className={styles.actions}>
        <Button variant="primary" onClick={onOpenFolder}>
          <FolderOpen size={16} aria-hidden="true" />
          {t('open')}
        </Button>
        <Button onClick={onNewFolder}>
          <FolderPlus size={16} aria-hidden="true" />
          {t('new')}
        </Button>
      </div>
    </main>
  );
}
