import { spawnSync } from 'node:child_process';
import { projectRoot } from './project.ts';

/** Runs one of the project's tools in the foreground, with what the user added to the command. */
export function runTool(...command: string[]): void {
  const [program = '', ...args] = [...command, ...process.argv.slice(2)];
  const { status } = spawnSync(program, args, {
    cwd: projectRoot,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  process.exitCode = status ?? 1;
}
