import { useAtomValue } from 'jotai';
import { createContext, Suspense, useDeferredValue, useState } from 'react';
import { ErrorBoundary } from '#renderer/shared/components/feedback/error-boundary.tsx';
import styles from './pane-content.module.css';
import { panelKindOf } from './panel-kinds.ts';
import { mainPanelIdsAtom, type PaneId, type Panel, panelMapAtom, subPanelIdsAtom } from './panels.ts';
import { mouseEventsEnabledAtom } from './use-mouse-events-block.ts';

/** Each takes memory for as long as it stays. */
const MOST_HIDDEN = 3;

/** Called by content that takes so much memory that it had better not stay behind another tab. */
export const MemoryNeed = createContext<() => void>(() => {});

interface PaneContentProps {
  pane: PaneId;
  panel: Panel;
  isFocused: boolean;
}

/** Shows a panel, with those behind it that were read last and are slow to open again. */
export function PaneContent({ pane, isFocused, ...props }: PaneContentProps) {
  // The tab answers at once, whatever its document takes. What changes within a panel does not wait.
  const deferred = useDeferredValue(props.panel);
  const shown = deferred.id === props.panel.id ? props.panel : deferred;
  const [largeIds, setLargeIds] = useState<ReadonlySet<string>>(new Set());
  const hidden = useHiddenPanels(pane, shown).filter(({ id }) => !largeIds.has(id));
  const mouseEventsEnabled = useAtomValue(mouseEventsEnabledAtom);
  // In an order that never changes: a web page that is moved within the document loads anew.
  const panels = [shown, ...hidden].sort((a, b) => (a.id < b.id ? -1 : 1));
  return panels.map((panel) => {
    const kind = panelKindOf(panel);
    if (!kind) return null;
    const isShown = panel === shown;
    return (
      <ErrorBoundary key={panel.id} name={`panel-${panel.type}`}>
        <div className={styles.panel} data-on-view={isShown}>
          <MemoryNeed value={() => setLargeIds((ids) => new Set(ids).add(panel.id))}>
            <Suspense>
              <kind.Content {...{ panel, pane, mouseEventsEnabled }} isFocused={isShown && isFocused} />
            </Suspense>
          </MemoryNeed>
        </div>
      </ErrorBoundary>
    );
  });
}

function useHiddenPanels(pane: PaneId, shown: Panel): Panel[] {
  const panelIds = useAtomValue(pane === 'main' ? mainPanelIdsAtom : subPanelIdsAtom);
  const panelMap = useAtomValue(panelMapAtom);
  /** The latest first. */
  const [recentIds, setRecentIds] = useState<readonly string[]>([]);
  if (recentIds[0] !== shown.id) {
    setRecentIds([shown.id, ...recentIds.filter((id) => id !== shown.id)].slice(0, MOST_HIDDEN + 1));
  }
  return recentIds.flatMap((id) => {
    const panel = id !== shown.id && panelIds.includes(id) && panelMap.get(id);
    return panel && panelKindOf(panel)?.isSlowToOpen ? [panel] : [];
  });
}
