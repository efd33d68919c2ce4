import { app } from 'electron';

/** The release that a run from the sources passes for: before the updater and in the logs. */
const DEVELOPMENT_VERSION = '1.6.10';

export function getApplicationVersion(): string {
  return app.isPackaged ? app.getVersion() : DEVELOPMENT_VERSION;
}
