import { randomUUID } from 'node:crypto';
import { copyFile, mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { OverwrittenFiles } from '#shared/code/events.ts';
import { isWithin } from '../../../../core/paths/is-within.ts';
import type { Processes } from '../../../../core/processes/processes.ts';
import { realPlace } from '../../../../core/user-files/real-place.ts';
import { userFiles } from '../../../../core/user-files/user-files.ts';
import { versionOf } from './seen-files.ts';

/** Those that were changed last are those that somebody works on. More would hold up each command. */
const MOST_FILES = 500;
/** In bytes. */
const LARGEST = 1_000_000;
/** Of how many commands the overwritten files are kept. */
const MOST_COMMANDS = 100;

interface Copy {
  version: string;
  place: string;
}

const isTrue = () => true;
const isFalse = () => false;

interface KeptFilesOptions {
  folder: string;
  /** Where the copies lie. The agent's commands must not reach it. */
  place: string;
  ripgrep: string;
  processes: Pick<Processes, 'run'>;
}

/**
 * Keeps what people have in their files before the agent's commands run, since nobody can tell what a command will
 * overwrite. What it has changed can be brought back, also after a restart.
 */
export class KeptFiles {
  readonly #options: KeptFilesOptions;
  /** By path, the latest copy of each file. */
  readonly #copies = new Map<string, Copy>();
  readonly #commands = new Set<string>();
  readonly #current: string;

  constructor(options: KeptFilesOptions) {
    this.#options = options;
    this.#current = join(options.place, `current-${randomUUID()}`);
  }

  /** To be called before a command runs. */
  async keep(toolCallId: string): Promise<void> {
    await mkdir(this.#current, { recursive: true, mode: 0o700 });
    const files = await this.#latestFiles();
    await Promise.all(files.map((file) => this.#copy(file).catch(() => {})));
    this.#commands.add(toolCallId);
  }

  /** To be called when the command has ended. Returns the files that hold something else since. */
  async compare(toolCallId: string): Promise<OverwrittenFiles | undefined> {
    if (!this.#commands.delete(toolCallId)) return undefined;
    const { folder } = this.#options;
    const holdsElse = async ([file, copy]: [string, Copy]) => {
      const place = join(folder, file);
      if ((await versionOf(place)) === copy.version) return false;
      const [before, now] = await Promise.all([readFile(copy.place), readFile(place).catch(() => undefined)]);
      return !now?.equals(before);
    };
    const copies = [...this.#copies];
    const areChanged = await Promise.all(copies.map(holdsElse));
    const changed = copies.filter((_, index) => areChanged[index]);
    if (changed.length === 0) return undefined;
    const own = this.#placeOf(toolCallId);
    await mkdir(own, { recursive: true, mode: 0o700 });
    for (const [index, [file, copy]] of changed.entries()) {
      await rename(copy.place, join(own, `${index}`));
      this.#copies.delete(file);
    }
    const overwritten = { files: changed.map(([file]) => file), isRestored: false };
    await this.#write(toolCallId, overwritten);
    await this.#forgetOldest();
    return overwritten;
  }

  /** Undefined if the command has changed no file that was kept. */
  async changeBy(toolCallId: string): Promise<OverwrittenFiles | undefined> {
    const text = await readFile(join(this.#placeOf(toolCallId), 'change.json'), 'utf8').catch(
      () => undefined,
    );
    return text === undefined ? undefined : JSON.parse(text);
  }

  /**
   * Brings back what the files held before the command, and keeps what they hold now in its place: a second call takes
   * the first one back.
   */
  async restore(toolCallId: string): Promise<OverwrittenFiles | undefined> {
    const change = await this.changeBy(toolCallId);
    if (!change) return undefined;
    const root = await userFiles.realpath(this.#options.folder);
    for (const [index, file] of change.files.entries()) {
      const kept = join(this.#placeOf(toolCallId), `${index}`);
      const place = await realPlace(join(root, file));
      // A command may have put a link there.
      if (!isWithin(root, place)) continue;
      const isThere = await copyFile(place, `${kept}.now`).then(isTrue, isFalse);
      await mkdir(dirname(place), { recursive: true });
      const wasThere = await copyFile(kept, place).then(isTrue, isFalse);
      if (!wasThere) await rm(place, { force: true });
      if (isThere) await rename(`${kept}.now`, kept);
      else await rm(kept, { force: true });
    }
    const restored = { ...change, isRestored: !change.isRestored };
    // The copies lie beside it, under the numbers of the paths.
    await this.#write(toolCallId, restored);
    return restored;
  }

  /** Removes the copies that no command has made use of. */
  async dispose(): Promise<void> {
    await rm(this.#current, { recursive: true, force: true });
  }

  async #latestFiles(): Promise<string[]> {
    const { folder, ripgrep, processes } = this.#options;
    const args = ['--no-config', '--no-messages', '--files', '--hidden', '--null', '--sortr=modified'];
    const only = [`--max-filesize=${LARGEST}`, '--glob=!**/{node_modules,.git}/**'];
    const { stdout } = await processes.run(ripgrep, [...args, ...only], { cwd: folder });
    return stdout.split('\0').filter(Boolean).slice(0, MOST_FILES);
  }

  async #copy(file: string): Promise<void> {
    const place = join(this.#options.folder, file);
    const version = await versionOf(place);
    const known = this.#copies.get(file);
    if (known?.version === version) return;
    const copy = known?.place ?? join(this.#current, randomUUID());
    await copyFile(place, copy);
    this.#copies.set(file, { version, place: copy });
  }

  #placeOf(toolCallId: string): string {
    return join(this.#options.place, encodeURIComponent(toolCallId));
  }

  async #write(toolCallId: string, change: OverwrittenFiles): Promise<void> {
    await writeFile(join(this.#placeOf(toolCallId), 'change.json'), JSON.stringify(change));
  }

  async #forgetOldest(): Promise<void> {
    const { place } = this.#options;
    const names = (await readdir(place)).filter((name) => !name.startsWith('current-'));
    if (names.length <= MOST_COMMANDS) return;
    const aged = await Promise.all(
      names.map(async (name) => ({ name, version: (await userFiles.stat(join(place, name))).mtimeMs })),
    );
    const oldest = aged.sort((one, other) => one.version - other.version).slice(0, -MOST_COMMANDS);
    await Promise.all(oldest.map(({ name }) => rm(join(place, name), { recursive: true, force: true })));
  }
}
