import { app } from 'electron';
import { withinTimeLimit } from '#shared/async/within-time-limit.ts';
import { areaLog } from '#shared/log/area-log.ts';
import type { Feature } from '../core/feature.ts';
import type { IpcHandlerSet } from '../core/ipc/bind-handlers.ts';

const log = areaLog('CLEANUP');

const TIME_LIMIT_MS = 5000;

/**
 * The running features, disposed in reverse order after all windows have closed. The process waits for them,
 * each within a time limit.
 */
export class Features {
  readonly #attached = new AsyncDisposableStack();
  readonly #handlers: IpcHandlerSet[] = [];
  #disposal: Promise<void> | undefined;
  #isDisposed = false;

  /** Handlers for the calls of pages. */
  get handlers(): readonly IpcHandlerSet[] {
    return this.#handlers;
  }

  attach<Services>(feature: Feature<Services>): Services {
    this.#handlers.push(...(feature.handlers ?? []));
    this.#attached.defer(async () => {
      try {
        await withinTimeLimit(Promise.resolve(feature.dispose?.()), TIME_LIMIT_MS);
      } catch (error) {
        log.error('정리 작업 실패', error);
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
    log.info('앱 종료 전 정리 작업 시작');
    await this.#attached.disposeAsync();
    this.#isDisposed = true;
    log.info('백그라운드 서비스 정리 완료');
  }
}
