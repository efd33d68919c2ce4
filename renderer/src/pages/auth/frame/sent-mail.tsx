import { Info } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import styles from './sent-mail.module.css';

interface SentMailProps {
  email: string;
  /** Says that the mail was sent. In Korean the sentence continues after the address, in English it ends with it. */
  sent: string;
  /** What to do now. */
  next: string;
  /** Where to look for a mail that has been sent. */
  hasHint?: boolean;
  /** The buttons. */
  children: ReactNode;
}

/** Asks the user to open a mail that was sent to them. */
export function SentMail({ email, sent, next, hasHint = true, children }: SentMailProps) {
  const { t, i18n } = useTranslation('auth');
  const address = <strong>{email}</strong>;
  return (
    <div className={styles.notice}>
      <p className={styles.sentence}>
        {i18n.resolvedLanguage === 'ko' ? (
          <>
            {address}
            {keepParticleWhole(sent)}
          </>
        ) : (
          <>
            {sent.trimEnd()} {address}
          </>
        )}
        <br />
        {next}
      </p>
      {hasHint && (
        <p className={styles.hint}>
          <Info size={16} aria-hidden="true" />
          {t('emailVerificationHint')}
        </p>
      )}
      {children}
    </div>
  );
}

/** A line may break behind a bracket, even within "(으)로"; a word joiner keeps it from that. */
function keepParticleWhole(text: string): string {
  return text.replace(')', ')\u2060');
}
