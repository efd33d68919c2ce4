import type { IpcHandlerSet } from './ipc/bind-handlers.ts';

/** All that a feature brings into the application, so that none of them is attached by half. */
export interface Feature<Services = unknown> {
  /** What other features may build on. */
  readonly services: Services;
  /** What answers the pages. */
  readonly handlers?: readonly IpcHandlerSet[];
  /** Its work ends and its files are closed. */
  dispose?(): unknown;
}
