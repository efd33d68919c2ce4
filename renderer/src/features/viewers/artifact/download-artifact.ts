import i18next from 'i18next';
import { toast } from 'sonner';
import { buildSettings } from '#renderer/shared/config/build-settings.ts';

/** Puts a picture that an answer made on the clipboard. */
export async function copyArtifactImage(downloadUrl: string): Promise<void> {
  const result = await window.torvan.app.copyImageFromUrl(buildSettings.apiBaseUrl + downloadUrl);
  if (result.ok) toast.success(i18next.t('common:copyCompleted'));
  else toast.error(i18next.t('viewers:artifactCopyFailed'));
}

/** Keeps a file that an answer made. */
export async function downloadArtifact(downloadUrl: string): Promise<void> {
  const result = await window.torvan.app.downloadUrl(buildSettings.apiBaseUrl + downloadUrl);
  if (!result.ok) toast.error(i18next.t('viewers:artifactDownloadFailed'));
}
