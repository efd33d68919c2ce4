/** Loaded before an application: it then starts itself again as on Electron, as another process. */
import { spawn } from 'node:child_process';

process.execve = (file, args = [], env) => {
  spawn(file, args.slice(1), { env, stdio: 'inherit', detached: true }).unref();
  return undefined as never;
};
