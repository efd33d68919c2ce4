import type { RelaunchOptions } from 'electron';

/** Replaces this process by a new run of the program, so that whoever started it goes on watching it. */
export function relaunch({
  args = process.argv.slice(1),
  execPath = process.execPath,
}: RelaunchOptions): void {
  const nodeArguments = execPath === process.execPath ? process.execArgv : [];
  process.execve?.(execPath, [execPath, ...nodeArguments, ...args], process.env);
}
