import { app } from 'electron';

/** The version that a run from the sources reports to the updater and in the logs. */
const DEVELOPMENT_VERSION = '1.6.10';

export function getApplicationVersion(): string {
  return app.isPackaged ? app.getVersion() : DEVELOPMENT_VERSION;
}
