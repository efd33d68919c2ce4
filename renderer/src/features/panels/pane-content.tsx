import { useAtomValue } from 'jotai';
import { Suspense, use, useDeferredValue } from 'react';
import { ErrorBoundary } from '#renderer/shared/components/feedback/error-boundary.tsx';
import { PanelContentsContext } from './panel-contents-context.ts';
import { mouseEventsEnabledAtom, type PaneId, type Panel } from './panels.ts';

interface PaneContentProps {
  pane: PaneId;
  panel: Panel;
  isFocused: boolean;
}

export function PaneContent({ pane, isFocused, ...props }: PaneContentProps) {
  // The tab answers at once, whatever its document takes.
  const panel = useDeferredValue(props.panel);
  const mouseEventsEnabled = useAtomValue(mouseEventsEnabledAtom);
  const Content = use(PanelContentsContext)[panel.type];
  if (!Content) return null;
  return (
    <ErrorBoundary key={panel.id} name={`panel-${panel.type}`}>
      <Suspense>
        <Content {...{ panel, pane, isFocused, mouseEventsEnabled }} />
      </Suspense>
    </ErrorBoundary>
  );
}
