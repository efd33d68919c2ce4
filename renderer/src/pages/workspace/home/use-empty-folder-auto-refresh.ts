import { useEffect } from 'react';
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('EMPTY_FOLDER');

const INTERVAL_MS = 2000;

/** Has the folder looked through again and again, one look at a time, so that a first file shows at once. */
export function useEmptyFolderAutoRefresh(projectId: number | null): void {
  useEffect(() => {
    if (projectId === null) return;
    let isLooking = false;
    const look = async () => {
      if (isLooking) return;
      isLooking = true;
      const result = await window.torvan.docSync.refresh(projectId, {
        source: 'empty_folder_auto_refresh',
        mode: 'changed_only',
      });
      isLooking = false;
      if (!result.ok) log.warn('빈 폴더 자동 새로고침 실패', result.error);
    };
    void look();
    const timer = setInterval(look, INTERVAL_MS);
    return () => clearInterval(timer);
  }, [projectId]);
}
