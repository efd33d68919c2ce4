import i18next from 'i18next';
import { toast } from 'sonner';

/** Puts the text on the clipboard and says whether that worked. */
export async function copyStringWithFeedback(text: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
    toast.success(i18next.t('common:copyCompleted'));
  } catch {
    toast.error(i18next.t('common:copyFailed'));
  }
}
