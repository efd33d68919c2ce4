import { toast } from 'sonner';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { errorText } from '#renderer/shared/errors/error-text.ts';

/** Has the service try a document again that it could not read. */
export async function readAgain(projectId: number, documentId: number): Promise<void> {
  try {
    const path = `/v2/projects/${projectId}/documents/${documentId}/retry`;
    await rendererApiClient.postWithoutResponse(path);
  } catch (error) {
    toast.error(errorText(error));
  }
  await window.torvan.docSync.requestDocumentRefresh(projectId);
}
