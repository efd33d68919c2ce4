import { spawn } from 'node:child_process';
import { projectRoot } from './project.ts';
import { type ToolCommand, toolCommand } from './tool.ts';

/**
 * Runs a tool of the project and answers whether it succeeded. What it prints shows only when it failed, so
 * that steps can run side by side.
 */
export async function runStep(
  name: string,
  command: ToolCommand,
  env: NodeJS.ProcessEnv = {},
): Promise<boolean> {
  const started = performance.now();
  const child = spawn(process.execPath, toolCommand(command), {
    cwd: projectRoot,
    env: { ...process.env, [process.stdout.isTTY ? 'FORCE_COLOR' : 'NO_COLOR']: '1', ...env },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  let output = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', (text: string) => {
      output += text;
    });
  }
  const ok = await new Promise<boolean>((resolve) => {
    child.on('error', (error) => {
      output += `${error.message}\n`;
      resolve(false);
    });
    child.on('close', (code) => resolve(code === 0));
  });
  const seconds = ((performance.now() - started) / 1000).toFixed(1);
  console.log(`${ok ? 'ok    ' : 'FAILED'} ${name} (${seconds} s)`);
  if (!ok) console.log(output.replace(/^/gm, '  '));
  return ok;
}
