import { expect, test } from './fixtures.ts';
import { makeFolders } from './steps/folders.ts';
import { signIn } from './steps/sign-in.ts';
import { textsIn } from './steps/texts.ts';

const t = textsIn('en');

test('a window says that the service is away and goes on by itself, with what was typed', async ({
  application,
  service,
  folder,
}) => {
  const [plans = '', offers = ''] = await makeFolders(folder, 'Plans', 'Offers');
  await application.start();
  const page = await signIn(application, service.account);
  const workspace = page.url();
  const open = (path: string) => page.goto(`${workspace}?projectPath=${encodeURIComponent(path)}`);
  const question = page.getByRole('textbox', { name: t('content:mainContent.searchPlaceholder') });
  await open(plans);
  await question.fill('Which plan is the cheapest?');

  await service.kill();
  await open(offers);
  await expect(page.getByText(t('project:projectLoadFailed'))).toBeVisible();
  await expect(page.getByText(t('errors:noConnection'))).toBeVisible();

  await service.restart();
  await expect(question).toHaveText('Which plan is the cheapest?');
  await expect(page.getByRole('treeitem', { name: 'notes.md' })).toBeVisible();
});
