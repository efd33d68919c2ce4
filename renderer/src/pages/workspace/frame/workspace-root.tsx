/*
 * Mounts the whole workspace: the modes, the dialogs that can appear over them and the guard
 * against stray file drops, all under one query provider. The dialogs get no props here and find
 * out for themselves when to open. Importing the panel kinds registers them before the first
 * render.
 */
import { useEffect, useState } from 'react';
import { QueryProvider } from '#renderer/shared/account/query-client.tsx';
import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import { CloseConfirmationDialog } from '#renderer/shared/frame/close-confirmation-dialog.tsx';
import { AnalysisErrorDialog } from '../closing/analysis-error-dialog.tsx';
import { ProjectSwitchConfirmationDialog } from '../closing/project-switch-confirmation-dialog.tsx';
import { CodeMode } from '../modes/code-mode.tsx';
import { WorkspaceModes } from '../modes/workspace-modes.tsx';
import { OnboardingGuideDialog } from '../onboarding/onboarding-guide-dialog.tsx';
import { SettingsModal } from '../settings/settings-modal.tsx';
import { runWorkspaceStartup } from '../startup/run-workspace-startup.ts';
import { FileDropGuard } from './file-drop-guard.tsx';
import './panel-kinds.ts';
import { WorkspaceLayout } from './workspace-layout.tsx';

export function WorkspaceRoot() {
  // What the startup returns becomes the effect's cleanup, so it must be a function or undefined.
  useEffect(() => runWorkspaceStartup(), []);
  // State without a setter keeps the same object through every render. With codeEnabled false,
  // nothing is spread and chat is the one mode.
  const [modes] = useState({ chat: WorkspaceLayout, ...(buildSettings.codeEnabled && { code: CodeMode }) });
  return (
    <QueryProvider>
      <WorkspaceModes modes={modes} />
      <OnboardingGuideDialog />
      <AnalysisErrorDialog />
      <CloseConfirmationDialog />
      <ProjectSwitchConfirmationDialog />
      <SettingsModal />
      <FileDropGuard />
    </QueryProvider>
  );
}
