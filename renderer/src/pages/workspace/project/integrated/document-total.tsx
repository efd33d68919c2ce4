/*
 * Sums up the documents of the chosen folders and lists the count of each below the sum. The
 * counts come from the parent through countOf, so nothing is counted or stored here; a render
 * turns them into one of three states, which picks the heading and decides on spinner and retry
 * button.
 */
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import styles from './document-total.module.css';
import type { ProjectRow } from './project-rows.ts';
import type { DocumentCount } from './use-document-counts.ts';

interface DocumentTotalProps {
  sources: readonly ProjectRow[];
  countOf: (path: string) => DocumentCount;
  onRetry: () => void;
}

/** How many documents the project will have. */
export function DocumentTotal({ sources, countOf, onRetry }: DocumentTotalProps) {
  const { t } = useTranslation('project');
  const counts = sources.map(({ path }) => countOf(path));
  const isPending = counts.includes('pending');
  const hasFailed = counts.includes('failed');
  // Pending and failed folders add nothing: 1200, 'failed' and 34 give 1234, a sum of what is
  // known so far.
  const total = counts.reduce<number>((sum, count) => sum + (typeof count === 'number' ? count : 0), 0);
  // Pending goes before failed, so a failure is announced, and a retry offered, once no count is
  // under way.
  const title = isPending ? 'calculating' : hasFailed ? 'countFailed' : 'totalDocuments';
  const textOf = (count: DocumentCount) => {
    if (count === 'pending') return t('integrated.calculatingItem');
    return count === 'failed' ? '-' : t('integrated.counterUnlimited', { value: count.toLocaleString() });
  };
  return (
    <div className={styles.total}>
      <p role="status" className={styles.sum}>
        {isPending && <Spinner size={14} />}
        <strong>{t(`integrated.${title}`)}</strong>
        {hasFailed && !isPending && (
          <Button size="small" onClick={onRetry}>
            {t('integrated.retry')}
          </Button>
        )}
        <span className={styles.count}>{textOf(total)}</span>
      </p>
      {sources.map(({ path, name }) => (
        <p key={path}>
          <span className={styles.name}>{name}</span>
          <span className={styles.count}>{textOf(countOf(path))}</span>
        </p>
      ))}
    </div>
  );
}
