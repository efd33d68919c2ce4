import { EventEmitter } from 'node:events';
import type { NotificationConstructorOptions } from 'electron';

/** Nothing draws notifications. */
export class Notification extends EventEmitter {
  static isSupported(): boolean {
    return true;
  }

  title: string;
  body: string;

  constructor({ title = '', body = '' }: NotificationConstructorOptions = {}) {
    super();
    this.title = title;
    this.body = body;
  }

  show(): void {
    this.emit('show', {});
  }

  close(): void {
    this.emit('close', {});
  }
}
