import { onTestFinished } from 'vitest';
import { DiagnosticsLogger } from '#main/core/diagnostics/logger.ts';
import type { GonePage } from '../intake/crash-records.ts';
import type { RendererBatchMessage } from '../intake/shell-signals.ts';
import { createDiagnosticsService, type DiagnosticsServiceDependencies } from '../service.ts';
import { createDisabledUploadBackend } from '../upload/backend.ts';
import { createTempDirectory } from './temp-directory.ts';

/** A fake event source that also counts its listeners. */
class TestSignal<Argument> {
  readonly #listeners = new Set<(argument: Argument) => void>();

  readonly register = (listener: (argument: Argument) => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  get listenerCount(): number {
    return this.#listeners.size;
  }

  emit(argument: Argument): void {
    for (const listener of this.#listeners) listener(argument);
  }
}

export function createTestService(dependencies: Partial<DiagnosticsServiceDependencies> = {}) {
  const signals = {
    rendererBatch: new TestSignal<RendererBatchMessage>(),
    exception: new TestSignal<unknown>(),
    rejection: new TestSignal<unknown>(),
    pageGone: new TestSignal<GonePage>(),
  };
  const logger = new DiagnosticsLogger();
  const baseDir = dependencies.baseDir ?? createTempDirectory();
  const service = createDiagnosticsService({
    platform: 'darwin',
    baseDir,
    logger,
    ipc: { registerRendererBatchHandler: signals.rendererBatch.register },
    runtimeEvents: {
      onUncaughtExceptionMonitor: signals.exception.register,
      onUnhandledRejection: signals.rejection.register,
      onRenderProcessGone: signals.pageGone.register,
    },
    backend: createDisabledUploadBackend(),
    getUserId: async () => '42',
    getCachedUserId: () => '42',
    getAppVersion: () => '1.2.3',
    ...dependencies,
  });
  onTestFinished(() => service.dispose());
  return { service, logger, signals, baseDir };
}
