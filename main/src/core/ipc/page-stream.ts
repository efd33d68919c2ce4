import type { WebContents } from 'electron';
import { STREAM_TAKEN_CHANNEL } from '#shared/ipc/contract.ts';

/** A pseudo-terminal or a readable stream. */
export interface PausableSource {
  pause(): void;
  resume(): void;
}

const MAX_BUFFERED_CHARS = 500_000;

/**
 * Sends long output to a page with back pressure: while the page is busy, the source is paused and what it
 * has already produced is buffered and sent as one message.
 */
export class PageStream {
  readonly #source: PausableSource;
  readonly #send: (text: string) => Promise<void>;
  #waiting = '';
  #isPaused = false;
  #sending: Promise<void> | undefined;

  /** `send` calls a stream of the message contract. */
  constructor(source: PausableSource, send: (text: string) => Promise<void>) {
    this.#source = source;
    this.#send = send;
  }

  write(text: string): void {
    this.#waiting += text;
    if (this.#waiting.length >= MAX_BUFFERED_CHARS && !this.#isPaused) {
      this.#isPaused = true;
      this.#source.pause();
    }
    this.#sending ??= this.#sendAll();
  }

  /** Resolves once the page has processed everything, or is gone. */
  async finished(): Promise<void> {
    await this.#sending;
  }

  async #sendAll(): Promise<void> {
    // Combines everything written in the same tick.
    await Promise.resolve();
    while (this.#waiting) {
      const text = this.#waiting;
      this.#waiting = '';
      if (this.#isPaused) {
        this.#isPaused = false;
        this.#source.resume();
      }
      await this.#send(text);
    }
    this.#sending = undefined;
  }
}

/** For each page, the messages that it has not acknowledged yet. */
const underWay = new WeakMap<WebContents, Map<number, () => void>>();
let lastPieceId = 0;

/** Resolves when the page acknowledges the message, or when its document is gone. */
export async function untilTaken(page: WebContents, send: (pieceId: number) => void): Promise<void> {
  const pieceId = ++lastPieceId;
  const { promise, resolve } = Promise.withResolvers<void>();
  piecesOf(page).set(pieceId, resolve);
  send(pieceId);
  await promise;
}

function piecesOf(page: WebContents): Map<number, () => void> {
  const known = underWay.get(page);
  if (known) return known;
  const pieces = new Map<number, () => void>();
  underWay.set(page, pieces);
  const settle = (pieceId: number) => {
    pieces.get(pieceId)?.();
    pieces.delete(pieceId);
  };
  const settleAll = () => [...pieces.keys()].forEach(settle);
  page.on('ipc-message', (_event, channel, pieceId) => {
    if (channel === STREAM_TAKEN_CHANNEL) settle(pieceId);
  });
  page.on('did-navigate', settleAll);
  page.on('render-process-gone', settleAll);
  page.once('destroyed', settleAll);
  return pieces;
}
