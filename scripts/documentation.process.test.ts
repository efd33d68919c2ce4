import { spawnSync } from 'node:child_process';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { projectRoot } from './lib/project.ts';
import { toolCommand } from './lib/tool.ts';

/** An indented example after a line that names its file. */
const examples = /^`([\w/.-]+\.tsx?)`:\n\n((?: {4}.*\n|\n)+)/gm;

/** Each part of the project has its own options for the compiler, and types that are there without an import. */
const parts = [
  { name: 'main', options: 'tsconfig.json', globals: [] },
  {
    name: 'renderer',
    options: 'renderer/tsconfig.json',
    globals: ['shared/src/ipc/page-globals.ts', 'renderer/src/features/viewers/file-panel.tsx'],
  },
];

test.each(['adding-a-panel.md', 'running-a-program.md'])('the examples in docs/%s compile', async (page) => {
  const text = await readFile(join(projectRoot, 'docs', page), 'utf8');
  await mkdir(join(projectRoot, 'out'), { recursive: true });
  const folder = await mkdtemp(join(projectRoot, 'out/examples-'));
  try {
    const files: string[] = [];
    for (const [, path = '', code = ''] of text.matchAll(examples)) {
      files.push(path);
      await mkdir(join(folder, dirname(path)), { recursive: true });
      await writeFile(join(folder, path), code.replace(/^ {4}/gm, ''));
    }
    expect(files).not.toEqual([]);
    for (const { name, options, globals } of parts) {
      const ownFiles = files.filter((file) => file.startsWith(`${name}/`));
      if (ownFiles.length === 0) continue;
      const config = join(folder, `${name}.json`);
      const settings = {
        extends: join(projectRoot, options),
        // With these the compiler takes the examples for neighbours of the project's own files.
        compilerOptions: { rootDirs: [projectRoot, folder] },
        include: [],
        files: [...ownFiles, ...globals.map((file) => join(projectRoot, file))],
      };
      await writeFile(config, JSON.stringify(settings));
      const { stdout } = spawnSync(process.execPath, toolCommand(['tsc', '-p', config]), {
        encoding: 'utf8',
      });
      expect(stdout).toBe('');
    }
  } finally {
    await rm(folder, { recursive: true });
  }
});
