import { copyFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { projectRoot } from '#scripts/lib/project.ts';
import { expect, test } from './fixtures.ts';
import { ask } from './steps/ask.ts';
import { signIn } from './steps/sign-in.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');
const samples = join(projectRoot, 'service/samples/UK office');

test('a reference to a document that was edited since shows what it said, and leads to what it says', async ({
  application,
  service,
  folder,
}) => {
  const contract = join(folder, 'Lease agreement.md');
  const priceList = join(folder, 'Prices.xlsx');
  const agreement = join(folder, 'Distribution agreement.pdf');
  const text =
    '# Lease agreement\n\n## Term\n\nThe lease runs for five years.\n\n- The rent is due monthly.\n';
  await writeFile(contract, text);
  await copyFile(join(samples, 'UK price list 2025.xlsx'), priceList);
  await copyFile(join(samples, 'Distribution agreement.pdf'), agreement);

  await application.start();
  const page = await signIn(application, service.account);
  await application.shell.answerNextDialog({ paths: [folder] });
  await page.getByRole('button', { name: t('content:mainContent.selectFolderFromComputer') }).click();
  await expect(page.getByText('Done 3')).toBeVisible();

  const cite = async (question: string) => {
    const count = await page.locator('article').count();
    await ask(page, question);
    const reference = page.locator('article').nth(count).getByRole('link').first();
    await expect(reference).toBeVisible();
    return reference;
  };
  const ofContract = await cite('How long does the lease run?');
  await ofContract.click();
  await expect(page.getByRole('tab', { name: 'Lease agreement.md', selected: true })).toBeVisible();
  const ofPrices = await cite('What does the ice purifier cost in British shops?');
  const ofAgreement = await cite('How can either party end the distribution agreement?');

  await writeFile(contract, text.replace('five years', 'two years'));
  await ofContract.click();
  const evidence = page.locator('[data-ui="viewer.evidence"]:visible');
  const mark = evidence.locator('[data-passage]').first();
  await expect(mark).toContainText('five years');
  await expect(evidence.getByText(t('viewers:evidencePanel.sourceChanged'))).toBeVisible();
  await expect(evidence.locator('mark')).toHaveText('The lease runs for five years.');
  await expect(evidence.locator('[data-ui="viewer.bookmark"]')).toBeInViewport({ ratio: 1 });
  await expect(ofContract).toHaveAttribute('aria-current', 'true');
  await expect(evidence.getByText('All 7 lines shown · Cited line 5')).toBeVisible();

  await evidence.getByRole('button', { name: t('chat:blockEvidence.openSource') }).click();
  await expect(page.getByRole('tab', { name: 'Lease agreement.md', selected: true })).toBeVisible();
  await expect(page.getByText(t('viewers:citationSourceChanged'))).toBeVisible();
  await expect(page.getByText('The lease runs for two years.')).toBeVisible();

  await copyFile(join(samples, '../가격/2025 소비자 가격표.xlsx'), priceList);
  await ofPrices.click();
  await expect(mark).toContainText('GW-350');
  await copyFile(join(samples, 'Insurance summary.pdf'), agreement);
  await ofAgreement.click();
  const ofPage = t('chat:blockEvidence.pageImage', { page: 2 });
  await expect(evidence.getByRole('img', { name: ofPage })).toHaveJSProperty('complete', true);
  await expect(mark).toBeInViewport();
  await evidence.getByRole('radio', { name: t('chat:blockEvidence.readingView') }).click();
  await expect(mark).toContainText('notice');
});

test('a reference to several places of a document leads to each of them', async ({
  application,
  service,
  folder,
}) => {
  const file = join(folder, 'Tool library.md');
  const rows = [
    'Tool | Shelf | Days',
    '--- | --- | ---',
    'Saw | north | 3',
    'Drill | south | 5',
    'Axe | north | 2',
  ];
  await writeFile(file, `# Tool library\n\n${rows.map((row) => `| ${row} |`).join('\n')}\n`);
  await application.start();
  const page = await signIn(application, service.account);
  await application.shell.answerNextDialog({ paths: [folder] });
  await page.getByRole('button', { name: t('content:mainContent.selectFolderFromComputer') }).click();
  await expect(page.getByText('Done 1')).toBeVisible();
  await ask(page, 'How many days were tools from the north shelf borrowed in total?');
  const reference = page.locator('article').getByRole('link').first();
  await reference.click();

  // In the chat, too, with what was calculated from them.
  const inChat = page.locator('[data-ui="chat.evidence"]');
  await inChat.getByRole('button', { name: 'View evidence · 2' }).click();
  const cited = inChat.locator('tr[data-citation-source-highlight]');
  await expect(cited).toContainText('Saw');
  await inChat.getByRole('radio', { name: 'Line 7' }).click();
  await expect(cited).toContainText('Axe');
  await expect(inChat.getByText('Calculation execution record')).toBeVisible();
  await expect(inChat.getByRole('definition').first()).toHaveText('Sum');
  await inChat.getByRole('button', { name: 'View evidence · 2' }).click();

  const marks = page.locator('main tr[data-citation-source-highlight]:visible');
  await expect(marks.first()).toContainText('Saw');
  const places = page.getByRole('radiogroup', { name: t('viewers:citationLocationChoice') });
  await places.getByRole('radio', { name: 'Location 2' }).click();
  await expect(marks.first()).toContainText('Axe');
  await expect(marks.filter({ hasText: 'Saw' })).toHaveCount(0);
  await expect(reference).toHaveAttribute('aria-current', 'true');
  await page.getByRole('button', { name: t('viewers:citationLocationClose') }).click();
  await expect(places).toBeHidden();
  await expect(marks.first()).toContainText('Axe');

  await writeFile(file, '# Tool library\n\nClosed.\n');
  await reference.click();
  await expect(marks.first()).toContainText('Saw');
  await page.getByRole('radio', { name: 'Line 7' }).click();
  await expect(marks.first()).toContainText('Axe');
});
