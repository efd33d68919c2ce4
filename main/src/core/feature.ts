import type { IpcHandlerSet } from './ipc/bind-handlers.ts';

/** Everything that a feature registers in the application. */
export interface Feature<Services = unknown> {
  /** Available to other features. */
  readonly services: Services;
  /** Handlers for the calls of pages. */
  readonly handlers?: readonly IpcHandlerSet[];
  /** Stops background work and closes files. */
  dispose?(): unknown;
}
