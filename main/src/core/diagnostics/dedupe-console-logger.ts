/**
 * Prints the first message of a key at once and keeps an entry for it, which collects the texts of
 * later messages until a flush prints them together. The flush comes from a timer that each
 * message with a delay restarts, or from the caller. Flushing removes the entry, so the next
 * message of that key is printed at once again.
 */
const MAX_TEXT_LENGTH = 2000;
/**
 * Checked before a text is added, so the sum can pass it by one text: 1999 characters plus a cut
 * one of 2014 are still kept.
 */
const MAX_BUFFER_LENGTH = 2000;

type ConsoleLevel = 'log' | 'warn' | 'error';

interface Repeats {
  level: ConsoleLevel;
  texts: string[];
  textLength: number;
  /**
   * Includes repeats whose text was not kept, so it can exceed `texts.length`.
   */
  count: number;
  timer?: NodeJS.Timeout;
}

/**
 * Collapses repeated console messages: prints the first at once, and the repeats as one summary after a quiet
 * period or on `flush`.
 */
export class DedupeConsoleLogger {
  readonly #repeatsByKey = new Map<string, Repeats>();

  log(key: string, data: unknown, quietDelayMs?: number): void {
    this.#print('log', key, data, quietDelayMs);
  }

  warn(key: string, data: unknown, quietDelayMs?: number): void {
    this.#print('warn', key, data, quietDelayMs);
  }

  error(key: string, data: unknown, quietDelayMs?: number): void {
    this.#print('error', key, data, quietDelayMs);
  }

  flush(key: string): void {
    const repeats = this.#repeatsByKey.get(key);
    if (!repeats) return;
    clearTimeout(repeats.timer);
    this.#repeatsByKey.delete(key);
    if (repeats.texts.length === 0) return;
    console[repeats.level](`${key}...`);
    console[repeats.level](key, `${repeats.count}개 중복 (${repeats.texts.join(', ')})`);
  }

  flushAll(): void {
    for (const key of [...this.#repeatsByKey.keys()]) this.flush(key);
  }

  #print(level: ConsoleLevel, key: string, data: unknown, quietDelayMs?: number): void {
    let repeats = this.#repeatsByKey.get(key);
    if (repeats) {
      addRepeat(repeats, data);
    } else {
      console[level](key, data);
      // The first message sets the level of the summary, even if repeats under the same key come
      // through another method.
      repeats = { level, texts: [], textLength: 0, count: 0 };
      this.#repeatsByKey.set(key, repeats);
    }
    if (quietDelayMs === undefined) return;
    clearTimeout(repeats.timer);
    // `unref` lets the process exit while a summary is still pending.
    repeats.timer = setTimeout(() => this.flush(key), quietDelayMs).unref();
  }
}

export const dedupeConsoleLogger = new DedupeConsoleLogger();

function addRepeat(repeats: Repeats, data: unknown): void {
  repeats.count++;
  if (repeats.textLength >= MAX_BUFFER_LENGTH) return;
  const text = toJson(data);
  if (text === undefined) return;
  const shortText = text.length > MAX_TEXT_LENGTH ? `${text.slice(0, MAX_TEXT_LENGTH)}...(truncated)` : text;
  repeats.texts.push(shortText);
  repeats.textLength += shortText.length;
}

function toJson(data: unknown): string | undefined {
  try {
    return JSON.stringify(data);
  } catch {
    return undefined;
  }
}
