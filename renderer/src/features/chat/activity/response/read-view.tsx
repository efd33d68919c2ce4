import { Fragment } from 'react';
import { useTranslation } from 'react-i18next';
import type { ReadResponse } from '#shared/service-api/tool-responses.ts';
import styles from './tool-response.module.css';

/** Shows the lines of a document that a tool has read. */
export function ReadView({ path, start, end, more, text, isWhole }: ReadResponse & { isWhole: boolean }) {
  const { t } = useTranslation('chat', { keyPrefix: 'activity.viewer' });
  return (
    <>
      <div>
        <p>{path}</p>
        {start !== undefined && <p className={styles.quiet}>{t('lines', { start, end })}</p>}
      </div>
      {start === undefined ? (
        <p className={styles.value}>{text}</p>
      ) : (
        <div className={styles.lines}>
          {[...text.split('\n').entries()].map(([i, line]) => (
            <Fragment key={i}>
              <i>{start + i}</i>
              <span>{line}</span>
            </Fragment>
          ))}
        </div>
      )}
      {more && isWhole && <p className={styles.quiet}>{t('moreSource')}</p>}
    </>
  );
}
