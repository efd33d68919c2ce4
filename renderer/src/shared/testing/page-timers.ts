import { afterAll } from 'vitest';

/** What a page still waits for ends with it, as in a browser; here the process goes on and has no window any more. */
function endWithPage<Timer>(start: 'setTimeout' | 'setInterval', stop: (timer: Timer) => void): void {
  const original = globalThis[start] as (...args: unknown[]) => Timer;
  const timers = new Set<Timer>();
  const startTimer = (...args: unknown[]) => {
    const timer = original(...args);
    timers.add(timer);
    return timer;
  };
  Object.assign(globalThis, { [start]: Object.assign(startTimer, original) });
  afterAll(() => timers.forEach(stop));
}

endWithPage('setTimeout', clearTimeout);
endWithPage('setInterval', clearInterval);
