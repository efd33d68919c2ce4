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
  /** Increases with every event, so that events of all queues can be merged in order. */
  order: number;
  next?: Entry;
}

/**
 * A bounded queue of events. When it is full, the least important events are dropped first. Each importance
 * has a queue of its own, so adding and removing take constant time.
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

  /** Adds an event. Events that are dropped for it are counted. */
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
   * Takes the oldest events that fit into a batch; an event that is larger than a batch is taken alone.
   * `already` is what the batch contains so far.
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

  /** Numbers of dropped events since the last call, by key in order of first occurrence. */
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

/** Events with a lower rank are dropped first. */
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
