import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { QueryProvider, queryClient } from '#renderer/shared/account/query-client.tsx';
import { SessionNotice } from '#renderer/shared/account/session-notice.tsx';
import { useAuth } from '#renderer/shared/account/use-auth.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { TorvanLogoIcon } from '#renderer/shared/components/icons/torvan-logo-icon.tsx';
import { useDocumentTitle } from '#renderer/shared/use-document-title.ts';
import type { RecentProjects } from '#shared/ipc/namespaces/project.ts';
import styles from './launcher-page.module.css';
import { RecentProjectList } from './recent-project-list.tsx';

const RECENT_COUNT = 10;

let openingPath: string | null | undefined;

/** In place of every other window: whatever is opened here closes the launcher. A double click opens it once. */
async function openWorkspaceWindow(path: string | null): Promise<void> {
  if (path === openingPath) return;
  openingPath = path;
  const result = await window.torvan.project.openWorkspaceWindow(path);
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
function useRecentProjects(): RecentProjects | undefined {
  const readRecentProjects = async () => {
    const result = await window.torvan.project.getRecentProjects(RECENT_COUNT);
    return result.ok ? result.data : { projectPaths: [], homePath: '' };
  };
  return useQuery({ queryKey: ['recent-projects'], queryFn: readRecentProjects }, queryClient).data;
}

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
