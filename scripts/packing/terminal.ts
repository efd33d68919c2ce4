import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { installFor } from '../lib/install-for.ts';
import { projectRoot } from '../lib/project.ts';

interface Wanted {
  folder: string;
  platform: string;
  architecture: string;
}

/** Fetches the native code of terminals for an installer: the project's packages hold it for this system alone. */
export function fetchTerminal({ folder, platform, architecture }: Wanted): void {
  const name = `@lydell/node-pty-${platform}-${architecture}`;
  const path = `node_modules/${name}`;
  const locked = JSON.parse(readFileSync(join(projectRoot, 'package-lock.json'), 'utf8')).packages[path];
  if (!locked) throw new Error(`There are no terminals for ${platform}-${architecture}.`);
  const root = { optionalDependencies: { [name]: locked.version } };
  const packages = { '': root, [path]: locked };
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'package.json'), JSON.stringify(root));
  writeFileSync(join(folder, 'package-lock.json'), JSON.stringify({ lockfileVersion: 3, packages }));
  installFor(folder, platform, architecture);
  // npm leaves out an optional package that it can't install, without a word.
  if (!existsSync(join(folder, path))) throw new Error(`${name} could not be fetched.`);
}
