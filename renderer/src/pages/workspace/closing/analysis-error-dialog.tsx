/*
 * Shows the analysis error held in a shared atom as an alert. The atom is also the open state: any
 * value but null opens the dialog, and each request to close sets it back to null.
 */
import { useAtom } from 'jotai';
import { useTranslation } from 'react-i18next';
import { analysisErrorAtom } from '#renderer/features/project/project.ts';
import { AlertIcon } from '#renderer/shared/components/icons/alert-icon.tsx';
import { AlertDialog } from './alert-dialog.tsx';

export function AnalysisErrorDialog() {
  const { t } = useTranslation(['errors', 'common']);
  const [error, setError] = useAtom(analysisErrorAtom);
  return (
    <AlertDialog
      open={error !== null}
      onOpenChange={() => setError(null)}
      icon={<AlertIcon size={20} />}
      // The key comes with the error; nothing can know it beforehand.
      title={error && t(error.messageKey as 'errors:partFailed', error.params)}
      actionText={t('common:confirm')}
    />
  );
}
