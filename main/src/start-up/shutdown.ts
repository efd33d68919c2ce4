import { app } from 'electron';
import { withinTimeLimit } from '../core/time-limit.ts';

const TIME_LIMIT_MS = 5000;

export interface Disposable {
  dispose(): Promise<void>;
}

/**
 * Takes the background services down once the quit is decided and the windows are gone. The process
 * waits for them, so that the last work and the last log events are kept; none of them can hold it for long.
 */
export class Shutdown {
  readonly #services: readonly Disposable[];
  #disposal: Promise<void> | undefined;
  #isDisposed = false;

  /** They go in this order: whoever still logs goes before the log. */
  constructor(services: readonly Disposable[]) {
    this.#services = services;
  }

  init(): void {
    app.on('will-quit', (event) => {
      if (this.#isDisposed) return;
      event.preventDefault();
      void this.dispose().then(() => app.quit());
    });
  }

  dispose(): Promise<void> {
    this.#disposal ??= this.#disposeAll();
    return this.#disposal;
  }

  async #disposeAll(): Promise<void> {
    console.log('[CLEANUP] 앱 종료 전 정리 작업 시작');
    for (const service of this.#services) {
      try {
        await withinTimeLimit(service.dispose(), TIME_LIMIT_MS);
      } catch (error) {
        console.error('[CLEANUP] 정리 작업 실패', error);
      }
    }
    this.#isDisposed = true;
    console.log('[CLEANUP] 백그라운드 서비스 정리 완료');
  }
}
