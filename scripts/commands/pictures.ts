import { globSync, mkdirSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { build } from '../building/build.ts';
import { ensureChromium } from '../lib/chromium.ts';
import { writeContactSheets } from '../lib/contact-sheets.ts';
import { projectRoot } from '../lib/project.ts';
import { runTool } from '../lib/tool.ts';

const folder = join(projectRoot, 'out/pictures');
const pages = globSync('e2e/pictures/*.pictures.ts', { cwd: projectRoot }).map((file) =>
  basename(file, '.pictures.ts'),
);

const chromium = ensureChromium();
await build({ withDevelopmentPages: true });
// The name of a page takes the pictures of that page alone, and leaves the others as they are.
if (process.argv.length === 2) rmSync(folder, { recursive: true, force: true });
mkdirSync(folder, { recursive: true });
runTool('playwright', 'test', '--config=e2e/pictures', '--reporter=dot');
await writeContactSheets(folder, pages, chromium);
console.log(
  `out/pictures/ holds the pictures, and for each page a sheet with all of them: ${pages.join('.png, ')}.png`,
);
