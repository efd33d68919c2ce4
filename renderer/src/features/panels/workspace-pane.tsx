import { useAtomValue } from 'jotai';
import { type ReactNode, useId } from 'react';
import { DropZones } from './drag/drop-zones.tsx';
import { PaneContent } from './pane-content.tsx';
import { usePanelName } from './panel-kinds.ts';
import {
  focusedPaneAtom,
  mainActivePanelAtom,
  type PaneId,
  setFocusedPane,
  subActivePanelAtom,
} from './panels.ts';
import { PanelTabBar } from './tabs/panel-tab-bar.tsx';
import styles from './workspace-pane.module.css';

interface WorkspacePaneProps {
  pane: PaneId;
  headerLeft?: ReactNode;
  headerRight?: ReactNode;
}

export function WorkspacePane({ pane, headerLeft, headerRight }: WorkspacePaneProps) {
  const panel = useAtomValue(pane === 'main' ? mainActivePanelAtom : subActivePanelAtom);
  const isFocused = useAtomValue(focusedPaneAtom) === pane;
  const label = usePanelName(panel);
  const contentId = useId();
  const focus = () => {
    if (!isFocused) setFocusedPane(pane);
  };
  return (
    <section
      className={styles.pane}
      data-workspace-pane={pane}
      data-pane-focused={isFocused}
      onMouseDownCapture={focus}
      onFocusCapture={focus}
    >
      <header className={styles.header}>
        {headerLeft && <div className={styles.left}>{headerLeft}</div>}
        <PanelTabBar pane={pane} contentId={contentId} />
        {headerRight && <div className={styles.right}>{headerRight}</div>}
      </header>
      <div className={styles.body}>
        <div id={contentId} role="tabpanel" aria-label={label} className={styles.content}>
          {panel && <PaneContent pane={pane} panel={panel} isFocused={isFocused} />}
        </div>
        <DropZones pane={pane} />
      </div>
    </section>
  );
}
