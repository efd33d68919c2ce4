import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('DOC_SYNC_RENDERER');

/** Runs asynchronous handlers one after the other, in the order of their events. */
export function createTurns() {
  let last = Promise.resolve();
  return <Args extends unknown[]>(work: (...args: Args) => void | Promise<void>) =>
    (...args: Args): void => {
      last = last.then(() => work(...args)).catch((error) => log.error('이벤트 처리 실패', error));
    };
}
