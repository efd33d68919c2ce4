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

const { closeSync, existsSync, openSync } = fs;
const { open } = fs.promises;
const lies = (path: unknown) => `${path}` === folder || `${path}`.startsWith(folder + sep);

type Call = (...args: unknown[]) => unknown;

function wrap(owner: object, names: readonly string[], toCall: (call: Call) => Call): void {
  for (const name of names) {
    const calls = owner as Record<string, Call>;
    const call = calls[name] as Call;
    calls[name] = Object.assign(toCall(call), call);
  }
}

const waiting =
  (call: Call): Call =>
  (...args) => {
    if (lies(args[0]) && existsSync(pipe)) closeSync(openSync(pipe, constants.O_RDONLY));
    return call(...args);
  };

const calls = ['access', 'lstat', 'open', 'opendir', 'readdir', 'readFile', 'stat'];
wrap(
  fs,
  calls.map((name) => `${name}Sync`),
  waiting,
);
wrap(fs.realpathSync, ['native'], waiting);
wrap(fs.promises, [...calls, 'realpath'], (call) => async (...args) => {
  if (lies(args[0]) && existsSync(pipe)) await (await open(pipe)).close();
  return call(...args);
});
syncBuiltinESMExports();
