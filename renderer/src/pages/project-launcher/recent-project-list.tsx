import { Folder } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import styles from './recent-project-list.module.css';

export interface RecentProject {
  path: string;
  name: string;
  /** As people know it. */
  location: string;
}

interface RecentProjectListProps {
  recent: readonly RecentProject[] | undefined;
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
  if (recent.length === 0) return <p className={styles.none}>{t('projectSelect.noRecentProjects')}</p>;
  return (
    <ul className={styles.list}>
      {recent.map(({ path, name, location }, index) => (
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
            <strong>{name}</strong>
            <small>{location}</small>
          </button>
        </li>
      ))}
    </ul>
  );
}
