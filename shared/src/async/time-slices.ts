const SLICE_MS = 8;

/**
 * Divides long work: `if (slices.isOver) await slices.next()` within its loop lets whatever else waits have
 * its turn, so that a page is drawn and answers its user.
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

/** Pages don't have it. Elsewhere the first message of a channel is a pause by itself: it loads a whole library. */
const { setImmediate } = globalThis as { setImmediate?: (callback: () => void) => void };

/** A timer would wait for a second where the window is hidden. */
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
