import fs, { constants } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { sep } from 'node:path';

/**
 * Loaded ahead of everything else into each thread of a program: whatever asks for the folder named by
 * SILENT_FOLDER then waits as for a drive that has stopped answering, in the system and out of reach of
 * `terminate()`. It lasts for as long as there is a pipe beside the folder that nobody writes into.
 */
const folder = process.env.SILENT_FOLDER ?? '';
const pipe = `${folder}.pipe`;

const { closeSync, existsSync, lstatSync, openSync } = fs;
const { open } = fs.promises;

type Call = (...args: unknown[]) => unknown;

/** A link lies on another drive than what it leads to. */
function isSilent(name: string, path: unknown): boolean {
  if (!existsSync(pipe)) return false;
  if (`${path}` !== folder) return `${path}`.startsWith(folder + sep);
  return name !== 'lstat' || !lstatSync(folder).isSymbolicLink();
}

function wrap(owner: object, names: readonly string[], suffix: string, toCall: typeof waiting): void {
  const calls = owner as Record<string, Call>;
  for (const name of names) {
    const call = calls[name + suffix] as Call;
    calls[name + suffix] = Object.assign(toCall(name, call), call);
  }
}

function waiting(name: string, call: Call): Call {
  return (...args) => {
    if (isSilent(name, args[0])) closeSync(openSync(pipe, constants.O_RDONLY));
    return call(...args);
  };
}

/** Holds one of the few threads that Node.js has for files. */
function waitingElsewhere(name: string, call: Call): Call {
  return async (...args) => {
    if (isSilent(name, args[0])) await (await open(pipe)).close();
    return call(...args);
  };
}

const names = ['access', 'lstat', 'open', 'opendir', 'readdir', 'readFile', 'stat'];
wrap(fs, names, 'Sync', waiting);
wrap(fs.realpathSync, ['native'], '', waiting);
wrap(fs.promises, [...names, 'realpath'], '', waitingElsewhere);
syncBuiltinESMExports();
