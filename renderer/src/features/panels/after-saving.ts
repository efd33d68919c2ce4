import i18next from 'i18next';
import { toast } from 'sonner';
import { saveAllPanels } from './panel-keepers.ts';

const QUESTION_ID = 'unsaved-panels';

/** Goes on once everything in the panels is saved; what could not be saved is lost only if its user says so. */
export async function afterSaving(goOn: () => void): Promise<void> {
  if (await saveAllPanels()) {
    toast.dismiss(QUESTION_ID);
    goOn();
    return;
  }
  toast.error(i18next.t('common:canvas.closeUnsaved'), {
    id: QUESTION_ID,
    duration: Number.POSITIVE_INFINITY,
    action: { label: i18next.t('common:canvas.closeRetry'), onClick: () => void afterSaving(goOn) },
    cancel: { label: i18next.t('common:canvas.closeDiscard'), onClick: goOn },
  });
}
