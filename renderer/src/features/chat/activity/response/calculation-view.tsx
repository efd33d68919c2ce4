import { useTranslation } from 'react-i18next';
import type { CalculationResponse } from '#shared/service-api/tool-responses.ts';

/** So many values are shown; the raw text has all of them. */
const MOST_CELLS = 50;

/** Shows what was calculated over a table, and from which values. */
export function CalculationView({ operation, column, conditions, value, rows, cells }: CalculationResponse) {
  const { t } = useTranslation('chat', { keyPrefix: 'activity.viewer.calculation' });
  return (
    <dl>
      <dt>{t('operation')}</dt>
      <dd>{t(operation)}</dd>
      {column && (
        <>
          <dt>{t('column')}</dt>
          <dd>{column}</dd>
        </>
      )}
      {conditions.length > 0 && (
        <>
          <dt>{t('conditions')}</dt>
          <dd>{conditions.join(', ')}</dd>
        </>
      )}
      <dt>{t('value')}</dt>
      <dd>{value}</dd>
      <dt>{t('rows')}</dt>
      <dd>{rows}</dd>
      {cells && (
        <>
          <dt>{t('cells')}</dt>
          <dd>{[...cells.slice(0, MOST_CELLS), ...(cells.length > MOST_CELLS ? ['…'] : [])].join(' · ')}</dd>
        </>
      )}
    </dl>
  );
}
