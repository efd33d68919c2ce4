import type { ComponentType } from 'react';
import { useEffect } from 'react';
import { ChatHistoryPanel } from '#renderer/features/chat/history/chat-history-panel.tsx';
import { FileSearchPanel } from '#renderer/features/document-sync/picker/file-search-panel.tsx';
import { contextPanelAtom } from '#renderer/features/layout/layout.ts';
import { useMouseEventsBlock } from '#renderer/features/panels/use-mouse-events-block.ts';
import { ErrorBoundary } from '#renderer/shared/components/feedback/error-boundary.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';

export type ContextPanelType = 'search' | 'chat';

/** What slides out beside the sidebar: one line each. The navigation offers those that are here. */
export const contextPanels: Partial<Record<ContextPanelType, ComponentType<{ onClose: () => void }>>> = {
  chat: ChatHistoryPanel,
  search: FileSearchPanel,
};

export function SidebarContextPanel({ type }: { type: ContextPanelType }) {
  const { block } = useMouseEventsBlock(`sidebar-context-panel:${type}`);
  // biome-ignore lint/correctness/useExhaustiveDependencies: for as long as the panel is there.
  useEffect(block, []);
  const Panel = contextPanels[type];
  return (
    Panel && (
      <ErrorBoundary name={`context-panel-${type}`}>
        <Panel onClose={() => pageStore.set(contextPanelAtom, null)} />
      </ErrorBoundary>
    )
  );
}
