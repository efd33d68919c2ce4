import { useQuery } from '@tanstack/react-query';
import { useSetAtom } from 'jotai';
import { dataOf } from '#renderer/shared/errors/ipc-failure.ts';
import { goOnAction } from './auth-atoms.ts';

const TRY_AGAIN_MS = 3000;

/**
 * Restores the session of the last start, also when the service becomes reachable
 * only later.
 */
export function useResumedSignIn() {
  const goOn = useSetAtom(goOnAction);
  return useQuery({
    queryKey: ['resumed-sign-in'],
    queryFn: async () => {
      const step = dataOf(await window.torvan.auth.resumeSignIn());
      goOn(step);
      return step;
    },
    retry: false,
    staleTime: Number.POSITIVE_INFINITY,
    refetchInterval: ({ state }) => (state.error ? TRY_AGAIN_MS : false),
    refetchIntervalInBackground: true,
  });
}
