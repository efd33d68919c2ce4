import type { MouseEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { openExternalLink } from '#renderer/shared/links/open-external-link.ts';
import styles from './signup-agreement.module.css';

/** Says that signing up accepts the terms and the privacy policy, and links to both in the browser. */
export function SignupAgreement() {
  const { t } = useTranslation('auth');
  return (
    <p className={styles.agreement}>
      {t('signupAgreementPrefix')}
      <WebsiteLink url={t('termsOfServiceUrl')}>{t('termsOfService')}</WebsiteLink>
      {t('signupAgreementMiddle')}
      <WebsiteLink url={t('privacyPolicyUrl')}>{t('privacyPolicy')}</WebsiteLink>
      {t('signupAgreementSuffix')}
    </p>
  );
}

function WebsiteLink({ url, children }: { url: string; children: string }) {
  const open = (event: MouseEvent) => {
    event.preventDefault();
    void openExternalLink(url);
  };
  return (
    <a href={url} onClick={open}>
      {children}
    </a>
  );
}
