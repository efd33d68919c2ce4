import { renderPage } from '#renderer/shared/bootstrap/render-page.tsx';
import { TeamAdminPage } from './team-admin-page.tsx';

void renderPage(TeamAdminPage);
