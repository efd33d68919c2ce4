import { Folder } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { baseName, shortenHomePath } from '#renderer/shared/paths.ts';
import type { RecentProjects } from '#shared/ipc/namespaces/project.ts';
import styles from './recent-project-list.module.css';

interface RecentProjectListProps {
  recent: RecentProjects | undefined;
  onOpen: (path: string) => void;
}

export function RecentProjectList({ recent, onOpen }: RecentProjectListProps) {
  const { t } = useTranslation('project');
  const firstRef = useRef<HTMLButtonElement>(null);

  // Most people go on where they were: Enter is enough. The focus ring can wait until they move by keyboard.
  useEffect(() => {
    if (recent) firstRef.current?.focus({ focusVisible: false });
  }, [recent]);

  if (!recent) return null;
  if (recent.projectPaths.length === 0)
    return <p className={styles.none}>{t('projectSelect.noRecentProjects')}</p>;
  return (
    <ul className={styles.list}>
      {recent.projectPaths.map((path, index) => (
        <li key={path}>
          <button
            ref={index === 0 ? firstRef : undefined}
            type="button"
            data-ui="project-launcher.recent-project"
            className={styles.project}
            title={path}
            onClick={() => onOpen(path)}
          >
            <Folder size={16} color="var(--color-file-folder)" strokeWidth={1.75} aria-hidden="true" />
            <strong>{baseName(path)}</strong>
            <small>{shortenHomePath(path, recent.homePath)}</small>
          </button>
        </li>
      ))}
    </ul>
  );
}
