import { dropKeyOf } from './drop-key.ts';
import type { DiagnosticEvent } from './event.ts';
import { measureEventBytes } from './payload.ts';

export interface QueueLimits {
  maxCount: number;
  maxBytes: number;
}

interface Entry {
  event: DiagnosticEvent;
  bytes: number;
  /** Rises with every event, so that the lines together keep the order of arrival. */
  order: number;
  next?: Entry;
}

/**
 * Events that wait to be written or sent. When it is full, the least valuable ones go first; events of
 * one value wait in a line of their own, so neither taking nor evicting ever searches.
 */
export class EventQueue {
  readonly #limits: QueueLimits;
  readonly #lines = [new Line(), new Line(), new Line(), new Line()];
  #nextOrder = 0;
  #length = 0;
  #bytes = 0;
  #dropCounts = new Map<string, number>();

  constructor(limits: QueueLimits) {
    this.#limits = limits;
  }

  get length(): number {
    return this.#length;
  }

  get bytes(): number {
    return this.#bytes;
  }

  get hasDrops(): boolean {
    return this.#dropCounts.size > 0;
  }

  /** Appends an event; what has to go for it is counted. */
  add(event: DiagnosticEvent): void {
    const bytes = measureEventBytes(event);
    while (this.#isOver(bytes)) {
      const victim = this.#removeFirst(this.#lines.find((line) => line.first));
      this.countDrop(dropKeyOf(victim ?? event));
      if (!victim) return;
    }
    this.#lines[evictionRankOf(event)]?.append({ event, bytes, order: this.#nextOrder++ });
    this.#length++;
    this.#bytes += bytes;
  }

  /**
   * Takes the oldest events that fit together, and one that alone is too large on its own.
   * `already` is what the batch holds before.
   */
  take(batch: QueueLimits, already: readonly DiagnosticEvent[] = []): DiagnosticEvent[] {
    const taken = [...already];
    let bytes = already.reduce((sum, event) => sum + measureEventBytes(event), 0);
    while (taken.length < batch.maxCount) {
      const line = this.#lines.reduce((oldest, other) => (orderOf(other) < orderOf(oldest) ? other : oldest));
      bytes += line.first?.bytes ?? 0;
      if (taken.length > 0 && bytes > batch.maxBytes) break;
      const event = this.#removeFirst(line);
      if (!event) break;
      taken.push(event);
    }
    return taken;
  }

  takeAll(): DiagnosticEvent[] {
    return this.take({ maxCount: Infinity, maxBytes: Infinity });
  }

  countDrop(key: string): void {
    this.#dropCounts.set(key, (this.#dropCounts.get(key) ?? 0) + 1);
  }

  /** The drops since the last call, by key, in the order in which the keys first came up. */
  takeDropCounts(): ReadonlyMap<string, number> {
    const counts = this.#dropCounts;
    this.#dropCounts = new Map();
    return counts;
  }

  #isOver(newBytes: number): boolean {
    return this.#length >= this.#limits.maxCount || this.#bytes + newBytes > this.#limits.maxBytes;
  }

  #removeFirst(line: Line | undefined): DiagnosticEvent | undefined {
    const entry = line?.removeFirst();
    if (!entry) return undefined;
    this.#length--;
    this.#bytes -= entry.bytes;
    return entry.event;
  }
}

/** The lower, the sooner an event has to go when room is needed. */
function evictionRankOf(event: DiagnosticEvent): number {
  if (event.level === 'debug') return event.channel === 'loops' ? 0 : 1;
  if (event.level === 'info' && event.channel !== 'diagnostic') return 2;
  return 3;
}

function orderOf(line: Line): number {
  return line.first?.order ?? Infinity;
}

class Line {
  first: Entry | undefined;
  #last: Entry | undefined;

  append(entry: Entry): void {
    if (this.#last) this.#last.next = entry;
    else this.first = entry;
    this.#last = entry;
  }

  removeFirst(): Entry | undefined {
    const entry = this.first;
    this.first = entry?.next;
    if (!this.first) this.#last = undefined;
    return entry;
  }
}
