import { useTranslation } from 'react-i18next';
import { troubleOf } from '#renderer/shared/account/missing-user.tsx';
import { useAuth } from '#renderer/shared/account/use-auth.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { AlertIcon } from '#renderer/shared/components/icons/alert-icon.tsx';
import { afterSaving } from '../project/reset-workspace.ts';
import styles from './session-notice.module.css';

/** Says, as long as it is so, why nothing arrives from the service. */
export function SessionNotice() {
  const { t } = useTranslation('errors');
  const { sessionUserQuery, logout } = useAuth();
  if (!sessionUserQuery.error) return null;
  const trouble = troubleOf(sessionUserQuery.error);
  return (
    <div role="alert" className={styles.notice}>
      <AlertIcon size={16} />
      <p>{t(trouble)}</p>
      {trouble === 'sessionExpired' && (
        <Button size="small" onClick={() => void afterSaving(logout)}>
          {t('signInAgain')}
        </Button>
      )}
    </div>
  );
}
