import { renderPage } from '#renderer/shared/bootstrap/render-page.tsx';
import { AppUpdatePage } from './app-update-page.tsx';

void renderPage(AppUpdatePage);
