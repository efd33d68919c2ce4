import { openWorkspace } from './measures/open-workspace.ts';
import { pageWork } from './measures/page-work.ts';
import { untilStill } from './measures/until-still.ts';

/**
 * What the page has to do until a document stands there: when it is opened, and when somebody comes back to its tab.
 * Each kind was opened once before, since the first document also brings its viewer.
 */

const documents = [
  'Distribution agreement.pdf',
  'Employee handbook.docx',
  'UK price list 2025.xlsx',
  'Market plan.pptx',
  'Server room runbook.md',
];
/** Coming back shows what is there already. */
const LIMIT_SHARE = 0.25;

const { page, end } = await openWorkspace();
try {
  await page.getByText('Done 13').waitFor({ timeout: 120_000 });
  const row = (name: string) => page.getByRole('treeitem', { name, exact: true });
  const tab = (name: string) => page.getByRole('tab', { name });
  const show = async (name: string, click: () => Promise<void>) => {
    await click();
    await page.getByRole('tab', { name, selected: true }).waitFor();
    await page.evaluate(untilStill);
  };
  const results: Record<string, Record<string, number>> = {};
  for (const name of documents) {
    const other = name === documents[0] ? 'Insurance summary.pdf' : (documents[0] ?? '');
    await show(name, () => row(name).click());
    await page.getByRole('button', { name: `Close ${name}`, includeHidden: true }).click();
    await tab(name).waitFor({ state: 'detached' });

    const opening = await pageWork(page, () => show(name, () => row(name).click()));
    await show(other, () => row(other).click());
    const back = await pageWork(page, () => show(name, () => tab(name).click()));
    results[name] = {
      'open, ms': Math.round(opening),
      'come back, ms': Math.round(back),
      share: Math.round((back / opening) * 100) / 100,
      'limit share': LIMIT_SHARE,
    };
  }
  console.table(results);
  if (Object.values(results).some(({ share = 0 }) => share > LIMIT_SHARE)) process.exitCode = 1;
} finally {
  await end();
}
