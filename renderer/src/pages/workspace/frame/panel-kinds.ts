/*
 * Ties each panel type to the feature that defines its kind and registers the whole table.
 * Registration happens as a side effect of loading the module, which exports nothing.
 */
import { browserPanelKind } from '#renderer/features/browser/browser-panel.tsx';
import { canvasPanelKind } from '#renderer/features/canvas/canvas-panel.tsx';
import { type PanelKinds, registerPanelKinds } from '#renderer/features/panels/panel-kinds.ts';
import { splitGuidePanelKind } from '#renderer/features/panels/split-guide.tsx';
import { scheduledJobsPanelKind } from '#renderer/features/scheduled-jobs/scheduled-jobs-panel.tsx';
import { artifactPanelKind } from '#renderer/features/viewers/artifact/artifact-panel.tsx';
import { evidencePanelKind } from '#renderer/features/viewers/evidence/evidence-panel.tsx';
import { filePanelKind } from '#renderer/features/viewers/file-panel.tsx';

/** What panes can show. */
const panelKinds: PanelKinds = {
  file: filePanelKind,
  canvas: canvasPanelKind,
  evidence: evidencePanelKind,
  browser: browserPanelKind,
  'artifact-preview': artifactPanelKind,
  'scheduled-jobs': scheduledJobsPanelKind,
  'split-guide': splitGuidePanelKind,
};

// Runs once, on the first import. The workspace root imports the module for this effect alone, so
// that import must stay although no name is taken from it.
registerPanelKinds(panelKinds);
