import { toast } from 'sonner';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { errorText } from '#renderer/shared/errors/error-text.ts';
import { forceSync } from './force-sync.ts';

/** Has the service try a document again that it could not read; unchanged files are not sent twice. */
export async function readAgain(projectId: number, documentId: number, filePath: string): Promise<void> {
  try {
    const path = `/v2/projects/${projectId}/documents/${documentId}/retry`;
    await rendererApiClient.postWithoutResponse(path);
  } catch (error) {
    toast.error(errorText(error));
  }
  forceSync(projectId, filePath);
}
