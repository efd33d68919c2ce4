/*
 * Lists the folders that are to be joined, each with its shortened path, its count and, if
 * allowed, a button to remove it. Counts and removal belong to the parent; here they are just
 * turned into text and clicks.
 */
import { X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { shortenHomePath } from '#renderer/shared/paths.ts';
import type { ProjectRow } from './project-rows.ts';
import styles from './source-list.module.css';
import type { DocumentCount } from './use-document-counts.ts';

interface SourceListProps {
  sources: readonly ProjectRow[];
  homePath: string;
  countOf: (path: string) => DocumentCount;
  /**
   * Undefined hides the remove buttons altogether; the confirmation form passes that while folders
   * are being counted or the project is created.
   */
  onRemove: ((path: string) => void) | undefined;
}

export function SourceList({ sources, homePath, countOf, onRemove }: SourceListProps) {
  const { t } = useTranslation('project');
  // A failure is spelled out beside its folder here, where the total below shows a mere '-'.
  const countText = (count: DocumentCount) => {
    if (count === 'pending') return t('integrated.calculatingItem');
    if (count === 'failed') return t('integrated.countFailed');
    return t('integrated.documentCount', { value: count.toLocaleString() });
  };
  return (
    <ul className={styles.list}>
      {sources.map(({ path, name }) => (
        <li key={path} title={path}>
          <strong>{name}</strong>
          <small>
            {shortenHomePath(path, homePath)} · {countText(countOf(path))}
          </small>
          {onRemove && (
            <IconButton
              label={t('integrated.removeSource', { name })}
              icon={<X size={14} />}
              onClick={() => onRemove(path)}
            />
          )}
        </li>
      ))}
    </ul>
  );
}
