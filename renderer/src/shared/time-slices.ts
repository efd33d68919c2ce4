const SLICE_MS = 8;

/**
 * Divides long work of the page: `if (slices.isOver) await slices.next()` within its loop lets the page be
 * drawn and answer its user.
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

/** A timer would wait for a second where the window is hidden. */
function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}
