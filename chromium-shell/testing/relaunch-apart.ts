/** Preloaded before an application: relaunching then starts a separate process, as in Electron. */
import { spawn } from 'node:child_process';

process.execve = (file, args = [], env) => {
  spawn(file, args.slice(1), { env, stdio: 'inherit', detached: true }).unref();
  return undefined as never;
};
