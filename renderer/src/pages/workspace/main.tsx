import { renderPage } from '#renderer/shared/bootstrap/render-page.tsx';
import { WorkspaceRoot } from './frame/workspace-root.tsx';
import { openFolderOfWindow } from './startup/watch-open-project-requests.ts';

// Before anything is shown: without a folder that would be the way to a first one.
openFolderOfWindow();
void renderPage(WorkspaceRoot);
