import { useEffect, useState } from 'react';

export interface UpdateProgress {
  state: 'ready' | 'downloading' | 'installing' | 'error' | 'download-page-failed';
  /** 0 to 100. */
  percent: number;
  /** The updater's own words for what went wrong. */
  error: string | null;
}

/** How far the update has come, as the main process tells it; and the way to say that the download page did not open. */
export function useUpdateState(): [UpdateProgress, () => void] {
  const [progress, setProgress] = useState<UpdateProgress>({ state: 'ready', percent: 0, error: null });

  useEffect(
    () =>
      window.torvan.updater.setListener('updateState', (update) =>
        setProgress((previous) => ({
          state: update.state,
          percent: (update.state === 'downloading' ? update.percent : undefined) ?? previous.percent,
          error: (update.state === 'error' ? update.error : undefined) ?? null,
        })),
      ),
    [],
  );

  const failDownloadPage = () =>
    setProgress(({ percent }) => ({ state: 'download-page-failed', percent, error: null }));
  return [progress, failDownloadPage];
}
