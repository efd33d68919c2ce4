import { useQuery } from '@tanstack/react-query';
import { useSetAtom } from 'jotai';
import { dataOf } from '#renderer/shared/errors/ipc-failure.ts';
import { goOnAction } from './auth-atoms.ts';

const TRY_AGAIN_MS = 3000;

/**
 * Whoever was signed in when the application ended goes on where they were, also when the service answers
 * only after a while.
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
