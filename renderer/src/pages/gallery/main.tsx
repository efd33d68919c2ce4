/*
 * Shows one gallery page, chosen by a key in the address's query, or the controls page when no key
 * matches. The bridge is put on window.torvan before the render, so that the page finds it from
 * its first render on.
 */
import { renderPage } from '#renderer/shared/bootstrap/render-page.tsx';
import { ActivityPage } from './activity/activity-page.tsx';
import { AnswersPage } from './activity/answers-page.tsx';
import { AgentPage } from './agent/agent-page.tsx';
import { ApprovalsPage } from './approvals-page.tsx';
import { ArtifactsPage } from './artifacts-page.tsx';
import { ComputerPage } from './computer/computer-page.tsx';
import { ControlsPage } from './controls-page.tsx';
import { FilesPage } from './files/files-page.tsx';
import { ScopeGroupsPage } from './scope-groups-page.tsx';
import { publishStandInBridge } from './stand-in-bridge.ts';
import { TablesPage } from './tables-page.tsx';
import { ViewersPage } from './viewers-page.tsx';
import { WorkbooksPage } from './workbooks-page.tsx';

/** By their name in the page's address: `gallery.html?viewers`. */
const pages = {
  viewers: ViewersPage,
  workbooks: WorkbooksPage,
  artifacts: ArtifactsPage,
  files: FilesPage,
  'scope-groups': ScopeGroupsPage,
  approvals: ApprovalsPage,
  activity: ActivityPage,
  answers: AnswersPage,
  agent: AgentPage,
  tables: TablesPage,
  computer: ComputerPage,
};

publishStandInBridge();
const query = new URLSearchParams(location.search);
// Only the presence of a key counts, so `?scope-groups=10000` matches too. With several keys the
// order of the map decides: `?files&viewers` shows the viewers.
void renderPage(Object.entries(pages).find(([name]) => query.has(name))?.[1] ?? ControlsPage);
