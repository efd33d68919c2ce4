import { type PanelKinds, registerPanelKinds } from '#renderer/features/panels/panel-kinds.ts';
import { splitGuidePanelKind } from '#renderer/features/panels/split-guide/split-guide-panel.tsx';
import { artifactPanelKind } from '#renderer/features/viewers/artifact/artifact-panel.tsx';
import { filePanelKind } from '#renderer/features/viewers/file-panel.tsx';
import { scheduledJobsPanelKind } from '../scheduled/scheduled-jobs-panel.tsx';

/** What panes can show. */
const panelKinds: PanelKinds = {
  file: filePanelKind,
  canvas: null,
  browser: null,
  'artifact-preview': artifactPanelKind,
  'scheduled-jobs': scheduledJobsPanelKind,
  'split-guide': splitGuidePanelKind,
};

registerPanelKinds(panelKinds);
