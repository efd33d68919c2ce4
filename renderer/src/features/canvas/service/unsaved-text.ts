import { createStore, get, keys, promisifyRequest } from 'idb-keyval';
import { withinTimeLimit } from '#shared/async/within-time-limit.ts';
import type { CanvasState, SaveId } from '#shared/service-api/canvases.ts';
import { fromCompactJson, toCompactJson } from './compact-json.ts';

/** What was typed into a canvas and the service does not have yet. */
export interface UnsavedText {
  draft: string;
  /** What the service had when editor and service last agreed. */
  base: CanvasState;
  /** Sent without an answer: the service may have it. */
  unanswered: readonly { id: SaveId; content: string }[];
}

/** Where one editor leaves its unsaved text, for whoever opens the canvas after its page has ended. */
export interface UnsavedTextKeeper {
  /** Null once the service has everything. */
  write(text: UnsavedText | null): Promise<void>;
  /** Once all is on the disk that was to be written. */
  written(): Promise<void>;
  /** Offers what other pages left behind. The next write replaces each for which `take` answers true. */
  takeOver(take: (text: UnsavedText) => boolean): Promise<void>;
  /** The editor ends; what it wrote stays. */
  release(): Promise<void>;
}

const LOCK_WITHIN_MS = 2_000;

const store = createStore('canvases', 'unsaved-texts');

/** What another page has left behind. */
interface Adopted {
  key: string;
  unlock(): void;
}

/**
 * Stores unsaved text in the browser's database, which writes to the disk at once, while `localStorage` may take a minute.
 * The text is encrypted for the signed-in account and kept after signing out. A lock for each text prevents other pages
 * from taking it over while its page is open.
 */
export class StoredTextKeeper implements UnsavedTextKeeper {
  readonly #prefix: string;
  readonly #key: string;
  readonly #lock: ReturnType<typeof lock>;
  /** Deleted together with the first write that contains them. */
  #adopted: readonly Adopted[] = [];
  #latest: UnsavedText | null = null;
  #writing: Promise<void> = Promise.resolve();

  constructor(canvasId: number) {
    this.#prefix = `canvas:${canvasId}:`;
    this.#key = this.#prefix + crypto.randomUUID();
    this.#lock = lock(this.#key);
  }

  write(text: UnsavedText | null): Promise<void> {
    const adopted = this.#adopted;
    this.#latest = text;
    const write = async () => {
      // Large texts come faster than they are stored.
      if (this.#latest !== text) return;
      const sealed = text && (await seal(text));
      await this.#lock;
      await store('readwrite', (texts) => {
        if (sealed) texts.put(sealed, this.#key);
        else texts.delete(this.#key);
        for (const { key } of adopted) texts.delete(key);
        return promisifyRequest(texts.transaction);
      });
      this.#adopted = this.#adopted.filter((other) => !adopted.includes(other));
      for (const { unlock } of adopted) unlock();
    };
    // One after the other, so that the latest text is stored in the end.
    this.#writing = this.#writing.then(write, write);
    return this.#writing;
  }

  async written(): Promise<void> {
    for (let writing: unknown; writing !== this.#writing; ) {
      writing = this.#writing;
      await writing;
    }
  }

  async takeOver(take: (text: UnsavedText) => boolean): Promise<void> {
    for (const key of await keys<string>(store)) {
      const isOwn = key === this.#key || this.#adopted.some((adopted) => adopted.key === key);
      if (!key.startsWith(this.#prefix) || isOwn) continue;
      const unlock = await lock(key);
      if (!unlock) continue;
      const text = await read(key);
      // `take` already writes what it contains.
      this.#adopted = [...this.#adopted, { key, unlock }];
      if (text && take(text)) continue;
      this.#adopted = this.#adopted.filter((adopted) => adopted.key !== key);
      unlock();
    }
  }

  async release(): Promise<void> {
    await this.#writing.catch(() => {});
    (await this.#lock)?.();
    for (const { unlock } of this.#adopted) unlock();
  }
}

async function seal(text: UnsavedText): Promise<string> {
  const sealed = await window.torvan.auth.sealText(toCompactJson(text));
  if (!sealed.ok) throw new Error(sealed.error);
  return sealed.data;
}

/** Null if there is none for the signed-in account, or none that can be read now. */
async function read(key: string): Promise<UnsavedText | null> {
  try {
    const sealed = await get<string>(key, store);
    if (!sealed) return null;
    const text = await window.torvan.auth.unsealText(sealed);
    return text.ok && text.data !== null ? (fromCompactJson(text.data) as UnsavedText) : null;
  } catch (error) {
    console.warn('[CANVAS] 보관된 내용을 읽지 못함', error);
    return null;
  }
}

/** Resolves to a function that releases the lock; null if another page holds it or locks don't work. */
async function lock(name: string): Promise<(() => void) | null> {
  const { promise: taken, resolve: answer, reject } = Promise.withResolvers<(() => void) | null>();
  const hold = (granted: Lock | null) => {
    if (!granted) return answer(null);
    const { promise: held, resolve: unlock } = Promise.withResolvers<void>();
    answer(unlock);
    return held;
  };
  navigator.locks.request(name, { ifAvailable: true }, hold).catch(reject);
  try {
    return await withinTimeLimit(taken, LOCK_WITHIN_MS);
  } catch (error) {
    console.warn('[CANVAS] 잠금을 얻지 못함', error);
    // Releases the lock if it is granted after all.
    taken.then(
      (unlock) => unlock?.(),
      () => {},
    );
    return null;
  }
}
