import { atom } from 'jotai';
import { isLive, viewedRunAtom } from './chat-runs.ts';
import { viewedTaskAtom } from './conversation-tasks.ts';

/** Why the answer on view has not begun yet. */
export const viewedQueueAtom = atom((get) => {
  const run = get(viewedRunAtom);
  return isLive(run) ? run?.queue : get(viewedTaskAtom)?.queue;
});
