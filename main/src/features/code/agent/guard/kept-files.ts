import { randomUUID } from 'node:crypto';
import { cp, mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { OverwrittenFiles } from '#shared/code/events.ts';
import { AppError } from '#shared/errors/app-error.ts';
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

/** Copies links as such: what they lead to may be none of the folder's. */
const AS_THEY_ARE = { verbatimSymlinks: true };

/** Tells the copies of this run of the application from those that another one has left when it was killed. */
const RUN = `current-${randomUUID()}`;

interface Copy {
  version: string;
  place: string;
}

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
  /** For each running command, the files that were there before. */
  readonly #commands = new Map<string, ReadonlySet<string>>();
  readonly #current: string;

  constructor(options: KeptFilesOptions) {
    this.#options = options;
    this.#current = join(options.place, `${RUN}-${randomUUID()}`);
  }

  /** To be called before a command runs. */
  async keep(toolCallId: string): Promise<void> {
    const isFirst = await mkdir(this.#current, { recursive: true, mode: 0o700 });
    if (isFirst) await this.#removeLeftovers();
    const files = await this.#latestFiles();
    await Promise.all(files.map((file) => this.#copy(file).catch(() => {})));
    this.#commands.set(toolCallId, new Set(files));
  }

  /** To be called when the command has ended. Returns the files that hold something else since. */
  async compare(toolCallId: string): Promise<OverwrittenFiles | undefined> {
    const before = this.#commands.get(toolCallId);
    this.#commands.delete(toolCallId);
    if (!before) return undefined;
    const { folder } = this.#options;
    const holdsElse = async ([file, copy]: [string, Copy]) => {
      const place = join(folder, file);
      if ((await versionOf(place)) === copy.version) return false;
      const [then, now] = await Promise.all([readFile(copy.place), readFile(place).catch(() => undefined)]);
      return !now?.equals(then);
    };
    const copies = [...this.#copies].filter(([file]) => before.has(file));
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
   * the first one back. Brings back all of them or, on a full disk for instance, none.
   */
  async restore(toolCallId: string): Promise<OverwrittenFiles | undefined> {
    const change = await this.changeBy(toolCallId);
    if (!change) return undefined;
    const root = await userFiles.realpath(this.#options.folder);
    const pairs = change.files.map(
      (file, index) => [join(this.#placeOf(toolCallId), `${index}`), join(root, file)] as const,
    );
    const swapped: typeof pairs = [];
    try {
      for (const pair of pairs) {
        await swap(...pair);
        swapped.push(pair);
      }
    } catch (error) {
      for (const pair of swapped) await swap(...pair).catch(() => {});
      throw error;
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

  async #removeLeftovers(): Promise<void> {
    const { place } = this.#options;
    const leftovers = (await readdir(place)).filter(
      (name) => name.startsWith('current-') && !name.startsWith(RUN),
    );
    await Promise.all(leftovers.map((name) => rm(join(place, name), { recursive: true, force: true })));
  }

  async #latestFiles(): Promise<string[]> {
    // What git ignores, such as passwords in `.env`, is in no commit either. The rest of that is mostly built.
    const ignored = ['--no-ignore', '--glob=/*', '--glob=**/.env*'];
    const lists = await Promise.all([this.#list(), this.#list(ignored)]);
    return [...new Set(lists.flat())];
  }

  async #list(more: readonly string[] = []): Promise<string[]> {
    const { folder, ripgrep, processes } = this.#options;
    const args = ['--no-config', '--no-messages', '--files', '--hidden', '--null', '--sortr=modified'];
    const only = [`--max-filesize=${LARGEST}`, ...more, '--glob=!**/{node_modules,.git}/**'];
    const { stdout } = await processes.run(ripgrep, [...args, ...only], { cwd: folder });
    return stdout.split('\0').filter(Boolean).slice(0, MOST_FILES);
  }

  async #copy(file: string): Promise<void> {
    const place = join(this.#options.folder, file);
    const version = await versionOf(place);
    const known = this.#copies.get(file);
    if (known?.version === version) return;
    const copy = known?.place ?? join(this.#current, randomUUID());
    await cp(place, copy, AS_THEY_ARE);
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

/** Exchanges a copy and a file, either of which may be missing. */
async function swap(copy: string, file: string): Promise<void> {
  const folder = dirname(file);
  // A command may have put a link there, which could lead anywhere.
  if ((await realPlace(folder)) !== folder)
    throw new AppError({ code: ['Code', 'TargetChanged'], message: 'The path leads elsewhere now' });
  await mkdir(folder, { recursive: true });
  const former = `${copy}.now`;
  const next = join(folder, `.${randomUUID()}.tmp`);
  try {
    const isThere = await copyIfThere(file, former);
    const wasThere = await copyIfThere(copy, next);
    await (wasThere ? rename(next, file) : rm(file, { force: true }));
    await (isThere ? rename(former, copy) : rm(copy, { force: true }));
  } finally {
    await Promise.all([former, next].map((each) => rm(each, { force: true })));
  }
}

async function copyIfThere(from: string, to: string): Promise<boolean> {
  try {
    await cp(from, to, AS_THEY_ARE);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return false;
    throw error;
  }
}
