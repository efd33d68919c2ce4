import type { RelaunchOptions } from 'electron';

/** Replaces the process by a new run of the program, so that the parent process keeps waiting for it. */
export function relaunch({
  args = process.argv.slice(1),
  execPath = process.execPath,
}: RelaunchOptions): void {
  const all = execPath === process.execPath ? [...process.execArgv, ...programFirst(args)] : args;
  process.execve?.(execPath, [execPath, ...all], process.env);
}

/** Node.js only accepts its own switches before the program, Electron anywhere. */
function programFirst(args: string[]): string[] {
  const [, program = ''] = process.argv;
  return args.includes(program) ? [program, ...args.filter((argument) => argument !== program)] : args;
}
