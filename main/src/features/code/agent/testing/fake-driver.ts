import { vi } from 'vitest';
import type { CodeAgentEvent } from '#shared/code/events.ts';
import type { HarnessDriver, HarnessDriverOptions } from '../harness/harness-driver.ts';
import type { Driver } from '../sessions/folder-entry.ts';

type Listener = Parameters<HarnessDriver['onEvent']>[0];

/** A driver without a server: tests send its events. Ids that begin with "ses" count as existing sessions. */
export class FakeDriver implements Driver {
  readonly options: Pick<HarnessDriverOptions, 'cwd' | 'config'>;
  readonly #listeners = new Set<Listener>();
  hasExited = false;
  isTokenRefused = false;

  constructor(options: Pick<HarnessDriverOptions, 'cwd' | 'config'>) {
    this.options = options;
  }

  start = vi.fn(async () => {});
  stop = vi.fn(async () => {
    this.hasExited = true;
  });
  openSession = vi.fn(async () => 'ses_new');
  hasSession = vi.fn(async (sessionId: string) => sessionId.startsWith('ses'));
  sendPrompt = vi.fn(async () => {});
  respondApproval = vi.fn(async () => true);
  interrupt = vi.fn(async () => {});
  restoreFiles = vi.fn(async () => {});
  listSessions = vi.fn(async () => []);
  history = vi.fn(async () => []);
  changedFiles = vi.fn(async () => []);

  onEvent(listener: Listener) {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** Resolves when all listeners have handled the event. */
  async emit(sessionId: string, event: CodeAgentEvent): Promise<void> {
    await Promise.all([...this.#listeners].map((listener) => listener(sessionId, event)));
  }
}
