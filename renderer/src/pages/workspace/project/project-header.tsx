import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { projectNameAtom, projectPathAtom } from '#renderer/features/page-values/project.ts';
import styles from './project-header.module.css';

export function ProjectHeader() {
  const { t } = useTranslation();
  const name = useAtomValue(projectNameAtom);
  const path = useAtomValue(projectPathAtom);
  return (
    <header className={styles.header} title={path ?? undefined}>
      {name ?? t('navigation.library')}
    </header>
  );
}
