import type { RelaunchOptions } from 'electron';

/** Replaces this process by a new run of the program, so that whoever started it goes on watching it. */
export function relaunch({
  args = process.argv.slice(1),
  execPath = process.execPath,
}: RelaunchOptions): void {
  const all = execPath === process.execPath ? [...process.execArgv, ...programFirst(args)] : args;
  process.execve?.(execPath, [execPath, ...all], process.env);
}

/** Electron takes switches anywhere, as those of a second launch; Node.js keeps what stands before the program. */
function programFirst(args: string[]): string[] {
  const [, program = ''] = process.argv;
  return args.includes(program) ? [program, ...args.filter((argument) => argument !== program)] : args;
}
