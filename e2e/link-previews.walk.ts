import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { test as base, expect } from './fixtures.ts';
import { ask } from './steps/ask.ts';
import { openProject } from './steps/open-project.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

/** The web, as the application's proxy gives it out. */
const test = base.extend<{ web: { proxy: string; asked: string[] } }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the names that a fixture needs from here.
  web: async ({}, use) => {
    const asked: string[] = [];
    const server = createServer(({ url = '' }, response) => {
      asked.push(url);
      const page = '<title>Autumn launch</title><meta property="og:site_name" content="Dawnwhale News">';
      response.writeHead(200, { 'content-type': 'text/html' }).end(page);
    });
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    await use({ proxy: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, asked });
    server.closeAllConnections();
    server.close();
  },
  environment: ({ web }, use) => use({ http_proxy: web.proxy }),
});

test('the page behind a link is asked once its reader wants to know what it is called, not before', async ({
  application,
  service,
  folder,
  web,
}) => {
  const address = 'http://news.example/launch?of=purifier';
  const page = await openProject(
    { application, service, folder },
    { 'Launch.txt': `The launch is announced at ${address} in September.` },
  );
  await ask(page, 'Where is the launch announced?');
  const answer = page.locator('article').last();
  // A text that still grows moves away from under the pointer.
  await expect(answer.getByRole('button', { name: t('chat:activity.heading.completed') })).toBeVisible();
  await answer.getByRole('link', { name: 'news.example' }).hover();
  const show = page.getByRole('button', { name: t('common:linkPreview.show') });
  await expect(show).toBeVisible();
  const ofLink = () => web.asked.filter((url) => url.includes('news.example'));
  expect(ofLink()).toEqual([]);
  await show.click();
  await expect(page.getByText('Autumn launch')).toBeVisible();
  await expect(page.getByText('Dawnwhale News')).toBeVisible();
  expect(ofLink()).toEqual([address]);
});
