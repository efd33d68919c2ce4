import i18next from 'i18next';
import { toast } from 'sonner';
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('PAGE');

/** Opens an address outside the application, or says that it can't. Never fails. */
export async function openExternalLink(url: string): Promise<void> {
  if (url === '') {
    toast.error(i18next.t('viewers:invalidLink'));
    return;
  }
  const result = await window.torvan.app.openExternal(url).catch((error) => ({ ok: false, error }) as const);
  if (result.ok) return;
  log.warn('외부 링크 열기 실패', result.error);
  toast.error(i18next.t('viewers:noProgramForLink'));
}
