import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { AlertIcon } from '#renderer/shared/components/icons/alert-icon.tsx';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import type { StoredResponse } from '#shared/service-api/conversations.ts';
import { ResponseText } from './response-text.tsx';
import styles from './tool-response.module.css';
import { useStoredResponse } from './use-stored-response.ts';

/** Shows the response of a tool, which is loaded in parts on demand. */
export function ToolResponse(response: StoredResponse) {
  const { t } = useTranslation('chat', { keyPrefix: 'activity.response' });
  const { text, hasMore, isLoading, hasFailed, loadMore } = useStoredResponse(response);
  const failure = hasFailed && (
    <>
      <AlertIcon size={14} />
      <span>{t('error')}</span>
      <Button variant="ghost" size="small" className={styles.retry} onClick={loadMore}>
        {t('retry')}
      </Button>
    </>
  );
  return (
    <section className={styles.response} aria-label={t('title')} data-ui="chat.activity.response">
      {text === undefined ? (
        <p className={styles.state} role="status">
          {failure || (
            <>
              <Spinner size={14} />
              {t('loading')}
            </>
          )}
        </p>
      ) : (
        <ResponseText {...response} text={text} isWhole={!hasMore} />
      )}
      {text !== undefined && hasMore && (
        <footer>
          {failure || (
            <Button variant="ghost" size="small" loading={isLoading} onClick={loadMore}>
              {t('more')}
            </Button>
          )}
          <span>{t('loaded', { loaded: text.length, total: response.length })}</span>
        </footer>
      )}
    </section>
  );
}
