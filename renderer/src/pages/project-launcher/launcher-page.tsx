/*
 * Shows the recent projects, a button for a new one and the signed-in user. The button, the list
 * and the application's menu all open through `openWorkspaceWindow`, which drops a repeated
 * request and reports a failure as a toast. The list is a query that joins the recent paths with
 * the integrated projects, so that each entry has a name and a location to show.
 */
import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { describeLocation } from '#renderer/features/project/integrated-projects.ts';
import { QueryProvider, queryClient } from '#renderer/shared/account/query-client.tsx';
import { SessionNotice } from '#renderer/shared/account/session-notice.tsx';
import { useAuth } from '#renderer/shared/account/use-auth.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { TorvanLogoIcon } from '#renderer/shared/components/icons/torvan-logo-icon.tsx';
import { baseName } from '#renderer/shared/paths.ts';
import { useDocumentTitle } from '#renderer/shared/use-document-title.ts';
import styles from './launcher-page.module.css';
import { type RecentProject, RecentProjectList } from './recent-project-list.tsx';

const RECENT_COUNT = 10;

/**
 * Null is a path in its own right, meaning a new project, so undefined has to stand for nothing
 * being opened.
 */
let openingPath: string | null | undefined;

/** In place of every other window: whatever is opened here closes the launcher. A double click opens it once. */
async function openWorkspaceWindow(path: string | null): Promise<void> {
  // Only the same path is held back; another one still goes through.
  if (path === openingPath) return;
  openingPath = path;
  const result = await window.torvan.project.openWorkspaceWindow(path);
  // Released after a failure as well, so that the user can try the same path again.
  openingPath = undefined;
  if (!result.ok) toast.error(result.error);
}

export function LauncherPage() {
  const { t } = useTranslation(['project', 'common']);
  useDocumentTitle(t('common:documentTitle.projectSelect'));
  // Chosen from the application's menu.
  useEffect(() => window.torvan.project.setListener('openProject', openWorkspaceWindow), []);
  return (
    <QueryProvider>
      <main className={styles.page}>
        <div className={styles.column}>
          <TorvanLogoIcon width={200} height={54} />
          <p className={styles.description}>{t('projectSelect.description')}</p>
          <Button onClick={() => void openWorkspaceWindow(null)}>{t('projectSelect.newProject')}</Button>
          <h1 className={styles.heading}>{t('projectSelect.recentProjects')}</h1>
          <RecentProjectList recent={useRecentProjects()} onOpen={openWorkspaceWindow} />
        </div>
        <SignedInUser />
      </main>
    </QueryProvider>
  );
}

/** Undefined until they are known. The menu can clear them; its question takes the focus for a while. */
function useRecentProjects(): RecentProject[] | undefined {
  const readRecentProjects = async () => {
    const { getRecentProjects, listIntegratedProjects } = window.torvan.project;
    // Read side by side, as neither needs the other's answer.
    const [recent, integrated] = await Promise.all([
      getRecentProjects(RECENT_COUNT),
      listIntegratedProjects(),
    ]);
    // A failed read counts as no recent projects, so the page shows its empty state and no error.
    const { projectPaths, homePath } = recent.ok ? recent.data : { projectPaths: [], homePath: '' };
    return projectPaths.map((path): RecentProject => {
      // False when the integrated projects could not be read, undefined when none has this path.
      // Either way the folder's own name is used: `/Users/me/Docs/Plan` becomes `Plan`.
      const project = integrated.ok && integrated.data.find(({ projectPath }) => projectPath === path);
      const location = describeLocation(path, project || undefined, homePath);
      return { path, name: project ? project.name : baseName(path), location };
    });
  };
  // The client is passed explicitly because the hook runs in `LauncherPage` itself, above the
  // provider which that component renders.
  return useQuery({ queryKey: ['recent-projects'], queryFn: readRecentProjects }, queryClient).data;
}

/**
 * The name appears once the user is known, but the logout button does not wait for it.
 */
function SignedInUser() {
  const { t } = useTranslation('auth');
  const { user, logout } = useAuth();
  return (
    <footer className={styles.user}>
      <SessionNotice />
      {user?.username && <span>{t('userDisplayName', { name: user.username })}</span>}
      <Button variant="ghost" size="small" onClick={logout}>
        {t('logout')}
      </Button>
    </footer>
  );
}
