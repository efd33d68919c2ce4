import { useAtomValue } from 'jotai';
import { CanvasStreamingBanner } from '#renderer/features/canvas/canvas-banners.tsx';
import { rightSidebarStateAtom } from '#renderer/features/layout/layout.ts';
import { ErrorBoundary } from '#renderer/shared/components/feedback/error-boundary.tsx';
import { ConversationView } from '../messages/conversation-view.tsx';
import { AnswerNews } from './answer-news.tsx';
import { ChatComposerSection } from './chat-composer-section.tsx';
import styles from './chat-panel.module.css';
import { ChatPanelHeader } from './chat-panel-header.tsx';

/** The conversation on view, with the question field. */
export function ChatPanel() {
  const fillsWindow = useAtomValue(rightSidebarStateAtom) === 'maximized';
  return (
    <div className={styles.panel} data-fills-window={fillsWindow || undefined}>
      <ChatPanelHeader />
      <ErrorBoundary name="conversation">
        <ConversationView />
      </ErrorBoundary>
      <AnswerNews />
      <div className={styles.bottom}>
        <ErrorBoundary name="composer">
          <CanvasStreamingBanner />
          <ChatComposerSection />
        </ErrorBoundary>
      </div>
    </div>
  );
}
