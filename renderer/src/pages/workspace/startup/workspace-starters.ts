import { startBrowser } from '#renderer/features/browser/start-browser.ts';
import { startCanvases } from '#renderer/features/canvas/open-canvases.ts';
import { watchActivePanelHighlight } from '#renderer/features/chat/citations/document-highlighter.ts';
import { prepareForAnswers } from '#renderer/features/chat/messages/prepare-for-answers.ts';
import { startModelChoiceSanitizer } from '#renderer/features/chat/models/model-choice-sanitizer.ts';
import { announceAnswers } from '#renderer/features/chat/notifications/announce-answers.ts';
import { watchViewedChatChanges } from '#renderer/features/chat/panel/watch-viewed-chat-changes.ts';
import { clearComposerOnProjectChange } from '#renderer/features/chat/quick-actions/clear-composer-on-project-change.ts';
import { sendWaiting } from '#renderer/features/chat/run/asking/send-waiting.ts';
import { keepQuestions, questionsStored } from '#renderer/features/chat/run/waiting/keep-questions.ts';
import { ComputerBridge } from '#renderer/features/computer-use/computer-bridge.ts';
import { startDocumentUpdateListener } from '#renderer/features/document-sync/documents/document-update-listener.ts';
import { startDocSyncRendererSync } from '#renderer/features/document-sync/listeners.ts';
import { isChatModeAtom } from '#renderer/features/layout/workspace-mode.ts';
import { watchCloseActivePanelShortcut } from '#renderer/features/panels/close-shortcut.ts';
import { watchIntegratedProjects } from '#renderer/features/project/integrated-projects.ts';
import { startScheduledInbox } from '#renderer/features/scheduled-jobs/access/scheduled-inbox.ts';
import { refreshAfterAnswers } from '#renderer/features/scheduled-jobs/access/scheduled-jobs-cache.ts';
import { watchScopeGroups } from '#renderer/features/scope-groups/scope-group-actions.ts';
import { closeUnknownFiles } from '#renderer/features/viewers/close-unknown-files.ts';
import { followRenamedFiles } from '#renderer/features/viewers/follow-renamed-files.ts';
import { watchClosePreparation } from '../closing/close-preparation.ts';
import { watchFolderState } from '../project/folder-state/watch-folder-state.ts';
import { watchProjectLifecycle } from '../project/project-lifecycle.ts';
import { announceAwaiting } from './announce-awaiting.ts';
import { keepWorkspaceOfFolder } from './keep-workspace.ts';
import { watchOpenProjectRequests } from './watch-open-project-requests.ts';
import {
  watchDownloads,
  watchLayoutReconcile,
  watchWindowFocusAndResize,
  watchWindowTitle,
} from './watch-window.ts';

/** In the order in which they start; each returns what ends it. */
export const workspaceStarters: readonly (() => () => void)[] = [
  watchWindowFocusAndResize,
  watchActivePanelHighlight,
  () => watchCloseActivePanelShortcut(isChatModeAtom),
  watchLayoutReconcile,
  watchWindowTitle,
  watchOpenProjectRequests,
  keepWorkspaceOfFolder,
  watchProjectLifecycle,
  watchFolderState,
  watchIntegratedProjects,
  watchScopeGroups,
  () => watchClosePreparation(questionsStored),
  watchDownloads,
  startModelChoiceSanitizer,
  watchViewedChatChanges,
  clearComposerOnProjectChange,
  keepQuestions,
  sendWaiting,
  followRenamedFiles,
  closeUnknownFiles,
  prepareForAnswers,
  startDocSyncRendererSync,
  startDocumentUpdateListener,
  startScheduledInbox,
  refreshAfterAnswers,
  startCanvases,
  ComputerBridge,
  announceAwaiting,
  announceAnswers,
  startBrowser,
];
