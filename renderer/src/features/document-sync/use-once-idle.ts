import { useAtomValue } from 'jotai';
import { useEffect, useEffectEvent } from 'react';
import { localJobProgressAtom } from '#renderer/features/page-values/documents.ts';
import { hasLocalJobs } from './busy-state.ts';

/** Goes on with what would interrupt documents on their way to the service, as soon as there are none any more. */
export function useOnceIdle(isWaiting: boolean, goOn: () => void): void {
  const progress = useAtomValue(localJobProgressAtom);
  const latestGoOn = useEffectEvent(goOn);
  useEffect(() => {
    // Files that wait for the service to return are in there, too.
    if (!isWaiting || progress.size > 0) return;
    let isOver = false;
    void hasLocalJobs().then((isBusy) => {
      if (!isBusy && !isOver) latestGoOn();
    });
    return () => {
      isOver = true;
    };
  }, [isWaiting, progress]);
}
