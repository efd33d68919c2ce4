import { useAtomValue } from 'jotai';
import { useEffect, useState } from 'react';
import { refreshIntegratedProjects } from '#renderer/features/project/integrated-projects.ts';
import { integratedProjectsAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import type { RecentProjects } from '#shared/ipc/namespaces/project.ts';
import { projectRows } from './project-rows.ts';

const RECENT_COUNT = 10;

/** The open project and the last used ones. */
export function useListedProjects() {
  const currentPath = useAtomValue(projectPathAtom);
  const integratedProjects = useAtomValue(integratedProjectsAtom);
  const [recent, setRecent] = useState<RecentProjects>({ projectPaths: [], homePath: '' });
  const [isLoading, setIsLoading] = useState(true);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a folder that opens is the last used from then on.
  useEffect(() => {
    let isShown = true;
    const load = async () => {
      const [result] = await Promise.all([
        window.torvan.project.getRecentProjects(RECENT_COUNT),
        refreshIntegratedProjects(),
      ]);
      if (!isShown) return;
      if (result.ok) setRecent(result.data);
      setIsLoading(false);
    };
    void load();
    return () => {
      isShown = false;
    };
  }, [currentPath]);

  const rows = isLoading
    ? []
    : projectRows({ currentPath, recentPaths: recent.projectPaths, integratedProjects });
  return { rows, homePath: recent.homePath, isLoading };
}
