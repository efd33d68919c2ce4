import { openWorkspace } from './measures/open-workspace.ts';
import { pageWork } from './measures/page-work.ts';
import { untilStill } from './measures/until-still.ts';

/**
 * What the page has to do until a document stands there: when it is opened, and when somebody comes back to its tab.
 * Each kind was opened once before, since the first document also brings its viewer. What a click takes on the tab that
 * is chosen already does not count.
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
/** Of small documents, which open at once themselves. */
const UNNOTICED_MS = 50;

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
  const results: Record<string, Record<'open, ms' | 'come back, ms' | 'limit, ms', number>> = {};
  for (const name of documents) {
    const other = name === documents[0] ? 'Insurance summary.pdf' : (documents[0] ?? '');
    await show(name, () => row(name).click());
    await page.getByRole('button', { name: `Close ${name}`, includeHidden: true }).click();
    await tab(name).waitFor({ state: 'detached' });

    const opening = await pageWork(page, () => show(name, () => row(name).click()));
    await show(other, () => row(other).click());
    const back = await pageWork(page, () => show(name, () => tab(name).click()));
    const click = await pageWork(page, () => show(name, () => tab(name).click()));
    results[name] = {
      'open, ms': Math.round(opening - click),
      'come back, ms': Math.round(back - click),
      'limit, ms': Math.round(Math.max(LIMIT_SHARE * (opening - click), UNNOTICED_MS)),
    };
  }
  console.table(results);
  const isSlow = Object.values(results).some((row) => row['come back, ms'] > row['limit, ms']);
  if (isSlow) process.exitCode = 1;
} finally {
  await end();
}
