import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { composers } from '#renderer/features/composer/composer.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { afterChatSwitch } from '../after-chat-switch.ts';
import { openCanvases } from '../open-canvases.ts';
import type { CanvasViewState } from '../service/contract.ts';
import { resolveSelectionTargets } from './selection-targets.ts';

const log = areaLog('CanvasSelectionDebug');

/** Attaches the selection to the user's next message, which can ask to change it or ask about it. */
export function useCanvasAskAction({ canvasId, conversationId, editor }: CanvasViewState) {
  const { t } = useTranslation();
  const viewingChatId = useAtomValue(viewingChatIdAtom);

  return async () => {
    if (conversationId !== viewingChatId) {
      toast.error(t('canvas.ownerMismatchTagBlocked'));
      return;
    }
    // The focus moves at once, so that the user doesn't type the question into the canvas.
    // The editor's own `blur` command would clear the selection one frame later, when it is that of the question field.
    editor.view.dom.blur();
    afterChatSwitch();
    await composers.chatWindow.awaitCanvasContext(takeSelectionAlong());
  };

  async function takeSelectionAlong(): Promise<void> {
    const canvases = openCanvases();
    if (!canvases) return;
    // Blocks get their ids when they are saved.
    const isIdMissing = resolveSelectionTargets(editor).status === 'missing_nid';
    const save = await canvases.saveCanvasWithCanonicalContent({ canvasId, isForced: isIdMissing });
    if (!save.ok) {
      toast.error(t(save.hasPendingEdits ? 'canvas.unsavedChangesPreserved' : 'canvas.saveFailed'));
      return;
    }
    const selection = resolveSelectionTargets(editor);
    if (selection.status === 'empty_selection') return;
    if (selection.status !== 'ok') {
      log.warn({ reason: selection.status, canvasId });
      toast.error(t('canvas.selectionRangeUnavailable'));
      return;
    }
    const prepared = await canvases.prepareRevisionContext({ canvasId, selection });
    if (prepared.status !== 'ok') {
      toast.error(t('canvas.saveFailed'));
      return;
    }
    composers.chatWindow.setCanvasContext(prepared.context);
    editor.commands.setTextSelection(selection.to);
  }
}
