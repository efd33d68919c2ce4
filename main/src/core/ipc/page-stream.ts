import type { WebContents } from 'electron';
import { STREAM_TAKEN_CHANNEL } from '#shared/ipc/contract.ts';

/** A pseudo-terminal, or the output of a program. */
export interface PausableSource {
  pause(): void;
  resume(): void;
}

const MOST_WAITING = 500_000;

/**
 * Takes a long output to a page, in order and no faster than the page can take it: meanwhile the source is
 * paused, and what it has already given waits here, to go in one piece.
 */
export class PageStream {
  readonly #source: PausableSource;
  readonly #send: (text: string) => Promise<void>;
  #waiting = '';
  #isPaused = false;
  #sending: Promise<void> | undefined;

  /** `send` is a sender of the message contract's stream. */
  constructor(source: PausableSource, send: (text: string) => Promise<void>) {
    this.#source = source;
    this.#send = send;
  }

  write(text: string): void {
    this.#waiting += text;
    if (this.#waiting.length >= MOST_WAITING && !this.#isPaused) {
      this.#isPaused = true;
      this.#source.pause();
    }
    this.#sending ??= this.#sendAll();
  }

  /** Fulfilled once the page has taken all that was written, or has gone. */
  async finished(): Promise<void> {
    await this.#sending;
  }

  async #sendAll(): Promise<void> {
    // What is written in the same moment goes along.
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

/** By page, what waits for each piece that is on its way to it. */
const underWay = new WeakMap<WebContents, Map<number, () => void>>();
let lastPieceId = 0;

/** Fulfilled when the page says that it has taken the piece, or when its document has gone. */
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
