import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import {
  activePanelAtom,
  asType,
  setActivePanel,
  visiblePanelIdsAtom,
} from '#renderer/features/panels/panels.ts';
import { Banner } from '#renderer/shared/components/feedback/banner.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';
import { afterChatSwitch } from './after-chat-switch.ts';
import { activeStreamingCanvasIdAtom, canvasPanelId } from './canvases.ts';

/** Leads to the canvas that the agent is writing while it is not visible. */
export function CanvasStreamingBanner() {
  const { t } = useTranslation();
  const canvasId = useAtomValue(activeStreamingCanvasIdAtom);
  const visible = useAtomValue(visiblePanelIdsAtom);
  if (canvasId === null || visible.includes(canvasPanelId(canvasId))) return null;
  return (
    <Banner action={t('canvas.open')} onAction={() => setActivePanel(canvasPanelId(canvasId))}>
      {t('canvas.streamingNotification')}
    </Banner>
  );
}

/** Leads from a canvas to the conversation whose agent can change it. */
export function CanvasOwnerMismatchBanner() {
  const { t } = useTranslation();
  const panel = useAtomValue(activePanelAtom);
  const viewingChatId = useAtomValue(viewingChatIdAtom);
  const ownerId = asType('canvas', panel)?.conversationId;
  if (!ownerId || ownerId === viewingChatId) return null;
  const open = () => {
    pageStore.set(viewingChatIdAtom, ownerId);
    afterChatSwitch();
  };
  return (
    <Banner action={t('canvas.openOwnerConversation')} onAction={open}>
      <strong>{t('canvas.ownerMismatchTitle')}</strong>
      {t('canvas.ownerMismatchDescription')}
    </Banner>
  );
}
