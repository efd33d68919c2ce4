import { EventEmitter } from 'node:events';
import { existsSync } from 'node:fs';
import { copyFile, mkdir, rm } from 'node:fs/promises';
import path from 'node:path';
import type { DownloadItem as ElectronDownloadItem } from 'electron';
import { announce } from '../environment/announce.ts';
import { getFolder } from '../environment/folders.ts';

type State = ReturnType<ElectronDownloadItem['getState']>;

export interface DownloadStart {
  url: string;
  filename: string;
  totalBytes: number;
  cancel(): void;
}

/** A file on its way. Without a path of the application's choice it goes to the user's downloads. */
export class DownloadItem extends EventEmitter {
  readonly #start: DownloadStart;
  #savePath = '';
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

  cancel(): void {
    this.#isCancelled = true;
    this.#start.cancel();
  }

  progress(receivedBytes: number, totalBytes: number): void {
    // Right at its beginning a download cannot be cancelled yet.
    if (this.#isCancelled) this.#start.cancel();
    this.#receivedBytes = receivedBytes;
    this.#totalBytes = totalBytes;
    announce(this, 'updated', {}, 'progressing');
  }

  /** Takes the complete file from where it was received. */
  async complete(receivedFile: string): Promise<void> {
    this.#savePath ||= freePath(path.join(getFolder('downloads'), this.getFilename()));
    try {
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

  #end(state: State): void {
    this.#state = state;
    announce(this, 'done', {}, state);
  }
}

/** Adds a number where the name is taken. */
function freePath(wanted: string): string {
  const { dir, name, ext } = path.parse(wanted);
  for (let count = 0; ; count += 1) {
    const candidate = count === 0 ? wanted : path.join(dir, `${name} (${count})${ext}`);
    if (!existsSync(candidate)) return candidate;
  }
}
