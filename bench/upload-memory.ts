import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { BUILT_PROGRAM } from '#scripts/running/application.ts';
import { processesWith } from '#scripts/running/processes.ts';
import { openWorkspace } from './measures/open-workspace.ts';

/**
 * The most memory that the main process takes while a folder of 100,000 documents is found, hashed and its first
 * documents are uploaded. Beside it stands what it takes before the folder opens.
 */

const FILES = 100_000;
const FILES_PER_FOLDER = 100;
const UPLOADS = 5000;
const LIMIT_TIMES = 4.2;
const READ_EVERY_MS = 1000;

const { page, folder, end } = await openWorkspace(writeDocuments, { program: BUILT_PROGRAM });
const [main] = (await processesWith(folder)).filter(({ command }) => command.includes(BUILT_PROGRAM));
if (!main) throw new Error('The application has ended');
try {
  const before = megabytes('VmRSS');
  const uploaded = page.getByText(new RegExp(`(\\S+) / ${FILES.toLocaleString('en')} files`));
  await uploaded.waitFor({ timeout: 600_000 });
  for (let count = 0; count < UPLOADS; ) {
    await page.waitForTimeout(READ_EVERY_MS);
    count = Number.parseInt((await uploaded.innerText()).replaceAll(',', ''), 10);
  }
  const peak = megabytes('VmHWM');
  const times = Math.round((peak / before) * 10) / 10;
  console.table({
    'main process': { 'peak, MB': peak, 'before, MB': before, times, 'limit times': LIMIT_TIMES },
  });
  if (times > LIMIT_TIMES) process.exitCode = 1;
} finally {
  // Asked to end, it would ask about the documents on their way.
  process.kill(main.id, 'SIGKILL');
  await end();
}

function megabytes(figure: 'VmRSS' | 'VmHWM'): number {
  const status = readFileSync(`/proc/${main?.id}/status`, 'utf8');
  return Math.round(Number(new RegExp(`${figure}:\\s+(\\d+)`).exec(status)?.[1]) / 1000);
}

function writeDocuments(documents: string): void {
  for (let index = 0; index < FILES; index += 1) {
    const place = join(documents, `Folder ${Math.floor(index / FILES_PER_FOLDER)}`);
    if (index % FILES_PER_FOLDER === 0) mkdirSync(place);
    writeFileSync(join(place, `Note ${index}.txt`), `The office ${index} closes at six.`);
  }
}
