import type { PanelContents } from '#renderer/features/panels/panel-contents-context.ts';
import { loadLater } from '#renderer/shared/load-later.tsx';
import { SplitViewGuide } from '../main/split-view-guide.tsx';
import { ArtifactPanel } from './artifact-panel.tsx';
import { FilePanel } from './file-panel.tsx';

/** What panes can show: one line for each type of panel. */
export const panelContents: PanelContents = {
  file: FilePanel,
  'artifact-preview': ArtifactPanel,
  'split-guide': SplitViewGuide,
  'scheduled-jobs': loadLater(
    async () => (await import('../scheduled/scheduled-jobs-hub.tsx')).ScheduledJobsHub,
  ),
};
