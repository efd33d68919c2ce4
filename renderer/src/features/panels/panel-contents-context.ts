import { type ComponentType, createContext } from 'react';
import type { PaneId, Panel } from './panels.ts';

export interface PanelContentProps {
  panel: Panel;
  pane: PaneId;
  /** Whether the user works in this pane. */
  isFocused: boolean;
  /** Off while a page inside this one must leave the pointer alone. */
  mouseEventsEnabled: boolean;
}

/** What shows the panels of each type. A type without an entry has not been built in. */
export type PanelContents = Partial<Record<Panel['type'], ComponentType<PanelContentProps>>>;

export const PanelContentsContext = createContext<PanelContents>({});
