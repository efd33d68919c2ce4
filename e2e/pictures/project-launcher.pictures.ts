/*
 * Pictures the project launcher for a new user, first without recent folders and then with five,
 * of which the last connected is the most recent.
 */
import { makeFolders } from '../steps/folders.ts';
import { newUser } from '../steps/people.ts';
import { connect, expect, scene } from './studio.ts';

scene('a newcomer', async ({ open, take, t, service }) => {
  const page = await open('project-launcher', await newUser(service));
  await page.reload();
  await expect(page.getByText(t('project:projectSelect.noRecentProjects'))).toBeVisible();
  await take(page, 'newcomer');
});

scene('recent folders', async ({ open, take, service, folder }) => {
  const page = await open('project-launcher', await newUser(service));
  await connect(
    page,
    await makeFolders(folder, '정수기 렌탈 계약', 'Dawnwhale UK', '2025 회의록', 'Research', '인사'),
  );
  // The page was loaded before the folders were connected, so it is loaded again with them in
  // place.
  await page.reload();
  await expect(page.getByText('Dawnwhale UK', { exact: true })).toBeVisible();
  await take(page, 'recent', { everySize: true });
});
