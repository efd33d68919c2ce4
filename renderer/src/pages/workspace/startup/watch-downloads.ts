import i18next from 'i18next';
import { toast } from 'sonner';

/** What was downloaded opens by itself; of a download that broke off nobody would hear. */
export const watchDownloads = () =>
  window.torvan.app.setListener('downloadFailed', () => void toast.error(i18next.t('errors:downloadBroken')));
