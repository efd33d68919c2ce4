import { renderPage } from '#renderer/shared/bootstrap/render-page.tsx';
import { WorkspaceRoot } from './frame/workspace-root.tsx';

void renderPage(WorkspaceRoot);
