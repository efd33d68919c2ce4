import { type LucideIcon, MessageSquare, Search } from 'lucide-react';
import type { ComponentType } from 'react';
import { useEffect } from 'react';
import { ChatHistoryPanel } from '#renderer/features/chat/history/chat-history-panel.tsx';
import { FileSearchPanel } from '#renderer/features/document-sync/picker/file-search-panel.tsx';
import { contextPanelAtom } from '#renderer/features/layout/layout.ts';
import { useMouseEventsBlock } from '#renderer/features/panels/use-mouse-events-block.ts';
import { ErrorBoundary } from '#renderer/shared/components/feedback/error-boundary.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';

interface ContextPanel {
  icon: LucideIcon;
  Content: ComponentType<{ onClose: () => void }>;
}

/** What slides out beside the sidebar: one line each, in the order in which the navigation offers them. */
export const contextPanels = {
  search: { icon: Search, Content: FileSearchPanel },
  chat: { icon: MessageSquare, Content: ChatHistoryPanel },
} satisfies Record<string, ContextPanel>;

export type ContextPanelType = keyof typeof contextPanels;

export function SidebarContextPanel({ type }: { type: ContextPanelType }) {
  const { block } = useMouseEventsBlock(`sidebar-context-panel:${type}`);
  // biome-ignore lint/correctness/useExhaustiveDependencies: for as long as the panel is there.
  useEffect(block, []);
  const { Content } = contextPanels[type];
  return (
    <ErrorBoundary name={`context-panel-${type}`}>
      <Content onClose={() => pageStore.set(contextPanelAtom, null)} />
    </ErrorBoundary>
  );
}
