import { useTranslation } from 'react-i18next';
import { Button } from '../components/controls/button.tsx';
import { AlertIcon } from '../components/icons/alert-icon.tsx';
import { troubleOf } from './missing-user.tsx';
import styles from './session-notice.module.css';
import { signInAgain } from './sign-in-again.ts';
import { userApi } from './user-api.ts';

/** Says, as long as it is so, why nothing arrives from the service. */
export function SessionNotice() {
  const { t } = useTranslation('errors');
  const { error } = userApi.useUser();
  if (!error) return null;
  const trouble = troubleOf(error);
  return (
    <div role="alert" className={styles.notice}>
      <AlertIcon size={16} />
      <p>{t(trouble)}</p>
      {trouble === 'sessionExpired' && (
        <Button size="small" onClick={signInAgain}>
          {t('signInAgain')}
        </Button>
      )}
    </div>
  );
}
