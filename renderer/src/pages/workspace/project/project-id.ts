import type { IpcResult } from '#shared/ipc/contract.ts';

const FRAMES_BEFORE_REGISTRATION = 5;
const LONGEST_FRAME_MS = 100;

type Answer = Promise<IpcResult<number | null>>;

let askedAhead: { path: string; answer: Answer } | undefined;
let settling: Promise<void> = Promise.resolve();

/** Asks for the id of a folder's project before anybody needs it: what else the page shows of the folder waits for it. */
export function askForProjectIdAhead(path: string): void {
  askedAhead = { path, answer: ask(path) };
}

export function askForProjectId(path: string): Answer {
  const answer = askedAhead?.path === path ? askedAhead.answer : ask(path);
  askedAhead = undefined;
  return answer;
}

/** Resolves some frames after the latest answer. */
export const untilSettled = (): Promise<void> => settling;

function ask(path: string): Answer {
  const answer = window.torvan.project.getProjectId(path);
  settling = answer.then(async () => {
    for (let frame = 0; frame < FRAMES_BEFORE_REGISTRATION; frame += 1) await nextFrame();
  });
  return answer;
}

/** A hidden window has no frames. */
function nextFrame(): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, LONGEST_FRAME_MS);
    requestAnimationFrame(() => {
      clearTimeout(timer);
      resolve();
    });
  });
}
