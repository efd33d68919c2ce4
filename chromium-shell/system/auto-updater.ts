import { EventEmitter } from 'node:events';

/** Nothing replaces the stand-in by a newer one; who installs an update announces here that it ends. */
export const autoUpdater = new EventEmitter();
