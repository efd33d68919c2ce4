import { useTranslation } from 'react-i18next';
import { Checkbox } from '#renderer/shared/components/controls/checkbox.tsx';
import type { CodeViewState } from '../session/transcript-reducer.ts';
import styles from './session-options.module.css';

interface SessionOptionsProps extends Pick<CodeViewState, 'session' | 'usage'> {
  onAutoApprove(isOn: boolean): void;
}

/** The line under the composer, with the switch for automatic approval and the tokens that the session has used. */
export function SessionOptions({ session, usage, onAutoApprove }: SessionOptionsProps) {
  const { t, i18n } = useTranslation('code');
  const counts = new Intl.NumberFormat(i18n.language);
  return (
    <>
      {session && (
        <span title={t(session.sandboxed ? 'auto.hint' : 'auto.hintUnsandboxed')}>
          <Checkbox
            data-ui="code.auto"
            className={`${styles.auto} ${session.autoApprove ? styles.on : ''}`}
            checked={session.autoApprove}
            onChange={() => onAutoApprove(!session.autoApprove)}
          >
            {t(session.sandboxed ? 'auto.label' : 'auto.labelUnsandboxed')}
          </Checkbox>
        </span>
      )}
      <span className={styles.hint}>{t('composer.hint')}</span>
      {usage && (
        <span data-ui="code.usage" className={styles.usage}>
          {t('usage', {
            input: counts.format(usage.input),
            output: counts.format(usage.output),
            cacheRead: counts.format(usage.cacheRead),
          })}
        </span>
      )}
    </>
  );
}
