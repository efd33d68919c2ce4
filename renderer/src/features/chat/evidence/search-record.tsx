import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import type { StoredResponse } from '#shared/service-api/conversations.ts';
import { SearchResponse } from '#shared/service-api/tool-responses.ts';
import { parseBeginning } from '../activity/response/parse-beginning.ts';
import { useStoredResponse } from '../activity/response/use-stored-response.ts';
import styles from './block-evidence.module.css';

/** What was looked for, and where, for an answer that cites nothing. */
export function SearchRecord({ response }: { response: StoredResponse }) {
  const { t } = useTranslation('chat', { keyPrefix: 'blockEvidence' });
  const { t: tv } = useTranslation('chat', { keyPrefix: 'activity.viewer' });
  const { text, hasFailed, isLoading, loadMore } = useStoredResponse(response);
  const search = useMemo(() => SearchResponse.safeParse(parseBeginning(text ?? '')).data, [text]);
  if (hasFailed)
    return (
      <div className={styles.source}>
        {t('unavailable')}{' '}
        <Button variant="ghost" size="small" loading={isLoading} onClick={loadMore}>
          {t('retry')}
        </Button>
      </div>
    );
  if (text === undefined)
    return (
      <div className={styles.source}>
        <Pending label={t('loading')} />
      </div>
    );
  return (
    <div className={styles.source}>
      <h4>{t('observation.search')}</h4>
      {search ? (
        <>
          <dl>
            <dt>{tv('queries')}</dt>
            <dd>{search.queries.join(', ')}</dd>
            <dt>{tv('target')}</dt>
            <dd>{t(`observation.${search.target}`)}</dd>
            <dt>{tv('condition')}</dt>
            <dd>{t(`observation.${search.condition}`)}</dd>
            <dt>{tv('scope')}</dt>
            <dd>{search.documents?.join(', ') ?? t('observation.project')}</dd>
          </dl>
          <p className={styles.count}>{t('observation.count', { count: search.matched })}</p>
          <p>{t('observation.scope')}</p>
        </>
      ) : (
        <p>{t('noPreview')}</p>
      )}
    </div>
  );
}
