import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';

const MAX_KEYS = 500;
const OTHER_KEYS = 'diagnostics.renderer.duplicate_suppressed.other';

/** Lets a report through once in a while and counts what it holds back. */
export class DuplicateSuppressor {
  /** The key reported longest ago comes first. */
  readonly #lastReports = new Map<string, number>();
  #suppressed = new Map<string, number>();

  suppressDuplicate(key: string, report: () => void): void {
    const now = Date.now();
    const last = this.#lastReports.get(key);
    if (last !== undefined && now - last < diagnosticsRuntimeLimits.duplicateSuppressionWindowMs) {
      this.#countSuppressed(key);
      return;
    }
    this.#lastReports.delete(key);
    this.#lastReports.set(key, now);
    for (const oldest of this.#lastReports.keys()) {
      if (this.#lastReports.size <= MAX_KEYS) break;
      this.#lastReports.delete(oldest);
    }
    report();
  }

  /** How often each key was held back since the last call. */
  takeSuppressed(): ReadonlyMap<string, number> {
    const suppressed = this.#suppressed;
    this.#suppressed = new Map();
    return suppressed;
  }

  #countSuppressed(key: string): void {
    const counted = this.#suppressed.has(key) || this.#suppressed.size < MAX_KEYS ? key : OTHER_KEYS;
    this.#suppressed.set(counted, (this.#suppressed.get(counted) ?? 0) + 1);
  }
}
