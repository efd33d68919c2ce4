import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { projectRoot } from './project.ts';

/** The tools that commands use, and the packages that bring them. */
const packages = {
  biome: '@biomejs/biome',
  'electron-builder': 'electron-builder',
  playwright: '@playwright/test',
  tsc: 'typescript',
  vitest: 'vitest',
};

export type ToolCommand = [tool: keyof typeof packages, ...args: string[]];

/**
 * What Node.js runs for a tool of the project. By its name alone Windows would find it only through a shell, which
 * takes arguments apart where they have spaces.
 */
export function toolCommand([tool, ...args]: ToolCommand): string[] {
  const folder = join(projectRoot, 'node_modules', packages[tool]);
  const { bin } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
  return [join(folder, bin[tool]), ...args];
}

/** Runs one of the project's tools in the foreground, with what the user added to the command. */
export function runTool(...command: ToolCommand): void {
  const { status } = spawnSync(process.execPath, [...toolCommand(command), ...process.argv.slice(2)], {
    cwd: projectRoot,
    stdio: 'inherit',
  });
  process.exitCode = status ?? 1;
}
