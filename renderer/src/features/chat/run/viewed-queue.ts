import { atom } from 'jotai';
import { isLive, viewedRunAtom } from './chat-runs.ts';
import { viewedTaskAtom } from './conversation-tasks.ts';

/** The place in the service's queue of the answer on view, if it has not started yet. */
export const viewedQueueAtom = atom((get) => {
  const run = get(viewedRunAtom);
  return isLive(run) ? run?.queue : get(viewedTaskAtom)?.queue;
});
