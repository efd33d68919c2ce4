import { spawnSync } from 'node:child_process';
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import {
  compileForMac,
  compileForWindows,
  helperPrograms,
  helperSources,
  quietDotnet,
} from '#main/features/computer-use/driver/compile-helper.ts';
import { projectRoot } from '../lib/project.ts';

interface Wanted {
  folder: string;
  platform: string;
  architecture: string;
}

/** Compiles the helper program for computer use, for installers. There is none for Linux users. */
export function compileComputerUseHelper({ folder, platform, architecture }: Wanted): void {
  const command = compilerFor({ folder, platform, architecture });
  if (!command) return;
  const [compiler, ...args] = command;
  console.error('Compiling the helper program for computer use…');
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder, { recursive: true });
  const env = { ...process.env, ...quietDotnet };
  const { status, error } = spawnSync(compiler, args, { env, stdio: ['ignore', 'inherit', 'inherit'] });
  if (status === 0) return;
  // Otherwise the next installer would contain an incomplete program.
  rmSync(folder, { recursive: true, force: true });
  throw new Error(error ? missing[compiler] : 'The helper program for computer use does not compile.');
}

const missing: Record<string, string> = {
  swiftc: 'Installers for macOS need a Mac with its compiler: xcode-select --install',
  dotnet: 'Installers for Windows need the .NET SDK, on any system: https://dotnet.microsoft.com/download',
};

export function compilerFor({ folder, platform, architecture }: Wanted) {
  const source = (path: string) => join(projectRoot, path);
  if (platform === 'darwin') {
    return compileForMac(source(helperSources.mac), join(folder, helperPrograms.mac), architecture);
  }
  return platform === 'win32' ? compileForWindows(source(helperSources.windows), folder, architecture) : null;
}
