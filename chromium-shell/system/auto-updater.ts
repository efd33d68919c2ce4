import { EventEmitter } from 'node:events';

/** Updates are not supported; installers emit their events here. */
export const autoUpdater = new EventEmitter();
