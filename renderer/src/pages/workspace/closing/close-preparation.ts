import { saveAllPanels } from '#renderer/features/panels/saving.ts';
import type { ClosePreparationRequest } from '#shared/ipc/namespaces/window.ts';

/**
 * Before the window closes, the main process asks whether everything is saved, and waits three seconds.
 * `questionsStored` saves what is typed outside of panels.
 */
export function watchClosePreparation(questionsStored: () => Promise<void>): () => void {
  return window.torvan.window.setListener('requestClosePreparation', async (request) => {
    await questionsStored();
    await answerClosePreparation(request);
  });
}

async function answerClosePreparation({ requestId }: ClosePreparationRequest): Promise<void> {
  await window.torvan.window.completeClosePreparation(requestId, await saveAllPanels());
}
