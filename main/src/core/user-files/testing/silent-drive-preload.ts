import fs, { constants } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { sep } from 'node:path';

/**
 * Preloaded into each thread of a program. Simulates a drive that stops responding: every call for
 * SILENT_FOLDER blocks, as if in a system call, as long as a named pipe beside the folder exists and has no
 * writer.
 */
const folder = process.env.SILENT_FOLDER ?? '';
const pipe = `${folder}.pipe`;

const { closeSync, existsSync, lstatSync, openSync } = fs;
const { open } = fs.promises;

type Call = (...args: unknown[]) => unknown;

/** A symbolic link itself lies on the healthy drive. */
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

/** Blocks one of the threads of libuv's pool, as an asynchronous file call would. */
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
