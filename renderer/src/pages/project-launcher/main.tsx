import { renderPage } from '#renderer/shared/bootstrap/render-page.tsx';
import { LauncherPage } from './launcher-page.tsx';

void renderPage(LauncherPage);
