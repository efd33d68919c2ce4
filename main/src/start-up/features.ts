import { app } from 'electron';
import { withinTimeLimit } from '../core/async/within-time-limit.ts';
import type { Feature } from '../core/feature.ts';
import type { IpcHandlerSet } from '../core/ipc/bind-handlers.ts';

const TIME_LIMIT_MS = 5000;

/**
 * The features that run, taken down in the opposite order once the quit is decided and the windows are gone.
 * The process waits for them, so that the last work is kept; none of them can hold it for long.
 */
export class Features {
  readonly #attached = new AsyncDisposableStack();
  readonly #handlers: IpcHandlerSet[] = [];
  #disposal: Promise<void> | undefined;
  #isDisposed = false;

  /** What answers the pages, of all of them. */
  get handlers(): readonly IpcHandlerSet[] {
    return this.#handlers;
  }

  attach<Services>(feature: Feature<Services>): Services {
    this.#handlers.push(...(feature.handlers ?? []));
    this.#attached.defer(async () => {
      try {
        await withinTimeLimit(Promise.resolve(feature.dispose?.()), TIME_LIMIT_MS);
      } catch (error) {
        console.error('[CLEANUP] 정리 작업 실패', error);
      }
    });
    return feature.services;
  }

  endWithApplication(): void {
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
    await this.#attached.disposeAsync();
    this.#isDisposed = true;
    console.log('[CLEANUP] 백그라운드 서비스 정리 완료');
  }
}
