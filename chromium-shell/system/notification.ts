import { EventEmitter } from 'node:events';
import type { NotificationConstructorOptions } from 'electron';
import { announce } from '../environment/announce.ts';
import { requireReady } from '../environment/readiness.ts';

/** Nothing draws notifications. */
export class Notification extends EventEmitter {
  static isSupported(): boolean {
    return true;
  }

  title: string;
  body: string;

  constructor({ title = '', body = '' }: NotificationConstructorOptions = {}) {
    requireReady('Cannot create Notification before app is ready');
    super();
    this.title = title;
    this.body = body;
  }

  show(): void {
    announce(this, 'show');
  }

  close(): void {
    announce(this, 'close');
  }
}
