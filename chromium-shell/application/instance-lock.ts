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
 * Lets one process run per folder, which hears of the later launches. The lock is one that the system takes
 * from a file when its holder ends, however it ends; Node.js offers such locks through SQLite alone.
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

  /** Answers whether this process holds the lock now. */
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
    // Launches that their process did not live to hear of.
    for (const file of this.#launchFiles()) rmSync(file);
    return true;
  }

  /** Tells the process that holds the lock. */
  announce(launch: Launch): void {
    const file = path.join(this.#launchFolder, randomUUID());
    writeFileSync(file, JSON.stringify(launch), { mode: 0o600 });
    // It appears under its name only once it is complete.
    renameSync(file, `${file}.json`);
  }

  release(): void {
    this.#watcher?.close();
    this.#lock?.close();
    this.#lock = undefined;
  }

  /** Reports the launches that came before, too. */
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
