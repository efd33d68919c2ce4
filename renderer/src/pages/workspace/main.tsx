// First of all: the files are shown some time after the answer to what this asks.
import './startup/open-at-once.ts';

import { renderPage } from '#renderer/shared/bootstrap/render-page.tsx';
import { WorkspaceRoot } from './frame/workspace-root.tsx';

void renderPage(WorkspaceRoot);
