import { EventEmitter } from 'node:events';
import { copyFile, mkdir, rm } from 'node:fs/promises';
import path from 'node:path';
import type { DownloadItem as ElectronDownloadItem } from 'electron';
import { announce } from '../environment/announce.ts';
import { getFolder } from '../environment/folders.ts';
import { dialog } from '../system/dialog/dialog.ts';

type State = ReturnType<ElectronDownloadItem['getState']>;

export interface DownloadStart {
  url: string;
  filename: string;
  totalBytes: number;
  hasUserGesture: boolean;
  cancel(): void;
}

/** A running download. If the application sets no path, the user is asked. */
export class DownloadItem extends EventEmitter {
  readonly #start: DownloadStart;
  #savePath = '';
  /** The download may finish before the user has chosen a path. */
  #choice: Promise<void> | undefined;
  #state: State = 'progressing';
  #isCancelled = false;
  #receivedBytes = 0;
  #totalBytes: number;

  constructor(start: DownloadStart) {
    super();
    this.#start = start;
    this.#totalBytes = start.totalBytes;
  }

  getURL(): string {
    return this.#start.url;
  }

  getFilename(): string {
    return this.#start.filename;
  }

  hasUserGesture(): boolean {
    return this.#start.hasUserGesture;
  }

  getTotalBytes(): number {
    return this.#totalBytes;
  }

  getReceivedBytes(): number {
    return this.#receivedBytes;
  }

  getState(): State {
    return this.#state;
  }

  getSavePath(): string {
    return this.#savePath;
  }

  setSavePath(savePath: string): void {
    this.#savePath = savePath;
  }

  /** Called after the listeners, which may set the path. */
  determineSavePath(): void {
    if (!this.#savePath) this.#choice = this.#askForSavePath();
  }

  cancel(): void {
    this.#isCancelled = true;
    this.#start.cancel();
  }

  progress(receivedBytes: number, totalBytes: number): void {
    // Chromium can't cancel a download before it has begun.
    if (this.#isCancelled) this.#start.cancel();
    this.#receivedBytes = receivedBytes;
    this.#totalBytes = totalBytes;
    announce(this, 'updated', {}, 'progressing');
  }

  /** Moves the finished file to its destination. */
  async complete(receivedFile: string): Promise<void> {
    await this.#choice;
    try {
      if (this.#isCancelled) {
        this.#end('cancelled');
        return;
      }
      await mkdir(path.dirname(this.#savePath), { recursive: true });
      await copyFile(receivedFile, this.#savePath);
      this.#end('completed');
    } catch (error) {
      console.error('A download could not be saved:', error);
      this.#end('interrupted');
    } finally {
      await rm(receivedFile, { force: true });
    }
  }

  fail(): void {
    this.#end(this.#isCancelled ? 'cancelled' : 'interrupted');
  }

  async #askForSavePath(): Promise<void> {
    const defaultPath = path.join(getFolder('downloads'), this.getFilename());
    const { filePath } = await dialog.showSaveDialog({ defaultPath });
    if (filePath) this.#savePath = filePath;
    else this.cancel();
  }

  #end(state: State): void {
    this.#state = state;
    announce(this, 'done', {}, state);
  }
}
