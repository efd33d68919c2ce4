import { useTranslation } from 'react-i18next';
import { fileGroupOf } from '#renderer/shared/components/icons/file-group.ts';
import { FileTypeIcon } from '#renderer/shared/components/icons/file-type-icon.tsx';
import type { SearchResponse } from '#shared/service-api/tool-responses.ts';
import styles from './tool-response.module.css';

/** Shows what a tool has searched for, and the documents that it has found. */
export function SearchView({ queries, target, condition, documents, matched, paths }: SearchResponse) {
  const { t } = useTranslation('chat', { keyPrefix: 'activity.viewer' });
  return (
    <>
      <dl>
        <dt>{t('queries')}</dt>
        <dd>{queries.join(', ')}</dd>
        <dt>{t('target')}</dt>
        <dd>{target === 'paths' ? t('paths') : t('content')}</dd>
        <dt>{t('condition')}</dt>
        <dd>{condition === 'all' ? t('all') : t('any')}</dd>
        <dt>{t('scope')}</dt>
        <dd>{documents?.join(', ') ?? t('project')}</dd>
      </dl>
      <div>
        <p>{t('matched', { count: matched })}</p>
        {paths.length > 0 && <p className={styles.quiet}>{t('shown', { count: paths.length })}</p>}
      </div>
      {paths.length > 0 && (
        <ul className={styles.found}>
          {[...paths.entries()].map(([i, path]) => (
            <li key={i} title={path}>
              <FileTypeIcon group={fileGroupOf(path)} />
              <span className={styles.name}>{path}</span>
            </li>
          ))}
        </ul>
      )}
    </>
  );
}
