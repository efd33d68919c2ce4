import { randomUUID } from 'node:crypto';
import {
  type FSWatcher,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  watch,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';

interface Launch {
  argv: string[];
  workingDirectory: string;
  additionalData: unknown;
}

/**
 * Ensures a single instance per user-data folder and receives the arguments of later launches. Uses the file
 * lock of SQLite, because Node.js has no other one that the system releases when the process dies.
 */
export class InstanceLock {
  readonly #launchFolder: string;
  readonly #lockFile: string;
  #lock: DatabaseSync | undefined;
  #watcher: FSWatcher | undefined;

  constructor(folder: string) {
    this.#launchFolder = path.join(folder, 'launches');
    this.#lockFile = path.join(folder, 'instance.lock');
  }

  get isHeld(): boolean {
    return this.#lock !== undefined;
  }

  /** True if this process holds the lock now. */
  take(): boolean {
    if (this.#lock) return true;
    mkdirSync(this.#launchFolder, { recursive: true });
    const lock = new DatabaseSync(this.#lockFile);
    try {
      lock.exec('BEGIN EXCLUSIVE');
    } catch {
      lock.close();
      return false;
    }
    this.#lock = lock;
    // Launches that an earlier process did not handle.
    for (const file of this.#launchFiles()) rmSync(file);
    return true;
  }

  /** Passes the launch to the process that holds the lock. */
  announce(launch: Launch): void {
    const file = path.join(this.#launchFolder, randomUUID());
    writeFileSync(file, JSON.stringify(launch), { mode: 0o600 });
    // Renamed when complete, so that no partial file is read.
    renameSync(file, `${file}.json`);
  }

  release(): void {
    this.#watcher?.close();
    this.#lock?.close();
    this.#lock = undefined;
  }

  /** Also reports launches that are already waiting. */
  watch(onLaunch: (launch: Launch) => void): void {
    const receiveAll = () => {
      for (const file of this.#launchFiles()) onLaunch(this.#receive(file));
    };
    this.#watcher = watch(this.#launchFolder, receiveAll);
    receiveAll();
  }

  #launchFiles(): string[] {
    const names = readdirSync(this.#launchFolder).filter((name) => name.endsWith('.json'));
    return names.map((name) => path.join(this.#launchFolder, name));
  }

  #receive(file: string): Launch {
    const launch = JSON.parse(readFileSync(file, 'utf8'));
    rmSync(file);
    return launch;
  }
}
