import { useTranslation } from 'react-i18next';
import { InfoNotice } from './info-notice.tsx';

/** Says why nothing is marked in a document that was opened for its passage. */
export function CitationNotFoundNotice() {
  const { t } = useTranslation('viewers');
  return <InfoNotice text={t('citationNotFound')} />;
}
