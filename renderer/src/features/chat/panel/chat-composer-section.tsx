import { useAtomValue } from 'jotai';
import { CanvasOwnerMismatchBanner } from '#renderer/features/canvas/canvas-banners.tsx';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { ApprovalPrompt } from '../approvals/approval-prompt.tsx';
import { viewedApprovalsAtom } from '../approvals/approval-registry.ts';
import { AwaitingNotice } from '../approvals/awaiting-notice.tsx';
import { ChatPanelComposer } from '../composer/chat-panel-composer.tsx';
import { WaitingList } from '../composer/waiting-list.tsx';
import { conversationStatusAtom } from './conversation-status.ts';

/** The lower part of the chat, with the question field or a request for approval. */
export function ChatComposerSection() {
  const conversationId = useAtomValue(viewingChatIdAtom);
  const isDeciding = useAtomValue(viewedApprovalsAtom).length > 0;
  const status = useAtomValue(conversationStatusAtom);
  return (
    <>
      {conversationId !== null && status && <status.Line conversationId={conversationId} />}
      {!isDeciding && <CanvasOwnerMismatchBanner />}
      {!isDeciding && <AwaitingNotice />}
      <WaitingList />
      {conversationId !== null && isDeciding && <ApprovalPrompt conversationId={conversationId} />}
      {/* Only hidden, so that the typed text is kept. */}
      <div hidden={isDeciding}>
        <ChatPanelComposer />
      </div>
    </>
  );
}
