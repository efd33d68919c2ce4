import { useEffect, useEffectEvent } from 'react';
import { localJobProgressAtom } from '#renderer/features/project/documents.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { hasLocalJobs } from './busy-state.ts';

/** Calls `goOn` as soon as no uploads are left that it would interrupt. */
export function useOnceIdle(isWaiting: boolean, goOn: () => void): void {
  const latestGoOn = useEffectEvent(goOn);
  useEffect(() => {
    if (!isWaiting) return;
    let isOver = false;
    const check = async () => {
      // Files that wait for the service to return are in there, too.
      if (pageStore.get(localJobProgressAtom).size > 0 || (await hasLocalJobs()) || isOver) return;
      isOver = true;
      latestGoOn();
    };
    const stop = pageStore.sub(localJobProgressAtom, () => void check());
    void check();
    return () => {
      isOver = true;
      stop();
    };
  }, [isWaiting]);
}
