import { useAtomValue } from 'jotai';
import { Suspense, useDeferredValue } from 'react';
import { ErrorBoundary } from '#renderer/shared/components/feedback/error-boundary.tsx';
import { panelKindOf } from './panel-kinds.ts';
import type { PaneId, Panel } from './panels.ts';
import { mouseEventsEnabledAtom } from './use-mouse-events-block.ts';

interface PaneContentProps {
  pane: PaneId;
  panel: Panel;
  isFocused: boolean;
}

export function PaneContent({ pane, isFocused, ...props }: PaneContentProps) {
  // The tab answers at once, whatever its document takes. What changes within a panel does not wait.
  const deferred = useDeferredValue(props.panel);
  const panel = deferred.id === props.panel.id ? props.panel : deferred;
  const mouseEventsEnabled = useAtomValue(mouseEventsEnabledAtom);
  const kind = panelKindOf(panel);
  if (!kind) return null;
  return (
    <ErrorBoundary key={panel.id} name={`panel-${panel.type}`}>
      <Suspense>
        <kind.Content {...{ panel, pane, isFocused, mouseEventsEnabled }} />
      </Suspense>
    </ErrorBoundary>
  );
}
