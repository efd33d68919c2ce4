import { useTranslation } from 'react-i18next';
import type { StoredResponse } from '#shared/service-api/conversations.ts';
import { ToolResponse } from '../activity/response/tool-response.tsx';
import styles from './block-evidence.module.css';

/** What was calculated, and what went into it. */
export function CalculationRecord({ response }: { response: StoredResponse }) {
  const { t } = useTranslation('chat', { keyPrefix: 'blockEvidence' });
  return (
    <div className={styles.source}>
      <h4>{t('observation.calculation')}</h4>
      <p>{t('executionOutput')}</p>
      <ToolResponse {...response} />
    </div>
  );
}
