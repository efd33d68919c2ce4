import { SplitViewGuide } from '../main/split-view-guide.tsx';
import type { PanelContents } from '../panels/panel-contents.ts';
import { ScheduledJobsHub } from '../scheduled/scheduled-jobs-hub.tsx';
import { FilePanel } from './file-panel.tsx';

/** What panes can show: one line for each type of panel. */
export const panelContents: PanelContents = {
  file: FilePanel,
  'split-guide': SplitViewGuide,
  'scheduled-jobs': ScheduledJobsHub,
};
