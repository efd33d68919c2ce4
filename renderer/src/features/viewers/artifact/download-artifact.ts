import i18next from 'i18next';
import { toast } from 'sonner';
import { buildSettings } from '#renderer/shared/build-settings.ts';

/** Keeps a file that an answer made. */
export async function downloadArtifact(downloadUrl: string): Promise<void> {
  const result = await window.torvan.app.downloadUrl(buildSettings.apiBaseUrl + downloadUrl);
  if (!result.ok) toast.error(i18next.t('viewers:artifactDownloadFailed'));
}
