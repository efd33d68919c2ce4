const SLICE_MS = 8;

/**
 * Splits long loops into tasks, so that the event loop stays responsive: call `if (slices.isOver) await
 * slices.next()` in the loop.
 */
export class TimeSlices {
  #endsAt = performance.now() + SLICE_MS;

  get isOver(): boolean {
    return performance.now() >= this.#endsAt;
  }

  async next(): Promise<void> {
    await nextTask();
    this.#endsAt = performance.now() + SLICE_MS;
  }
}

/** Only Node.js has it. There the first use of a `MessageChannel` is slow, because it loads a library. */
const { setImmediate } = globalThis as { setImmediate?: (callback: () => void) => void };

/** Timers are throttled to one per second in hidden windows. */
async function nextTask(): Promise<void> {
  if (setImmediate) return new Promise((resolve) => setImmediate(resolve));
  const { port1, port2 } = new MessageChannel();
  await new Promise((resolve) => {
    port1.addEventListener('message', resolve, { once: true });
    port1.start();
    port2.postMessage(null);
  });
  port1.close();
}
