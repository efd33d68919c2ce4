import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { app, dialog } from 'electron';
import { expect, test, vi } from 'vitest';
import { getBrowserSession } from './browser-session.ts';
import { openEmbeddedBrowser, withWebsites } from './testing/open-embedded-browser.ts';
import { page, paths } from './testing/pages.ts';

withWebsites({
  'files.example': paths({
    '/': page('<title>Files</title><a href="/file">Save</a>'),
    '/file': (_request, response) => {
      response.writeHead(200, { 'content-disposition': 'attachment; filename="a.bin"' }).end('bytes');
    },
  }),
});

test('downloads without a click of the user wait for an answer, one at a time', async () => {
  const browser = await openEmbeddedBrowser();
  const files = await browser.open('http://files.example/');
  const { guest } = files;
  const tellHost = vi.spyOn(browser.host, 'send');
  const filePath = join(app.getPath('userData'), 'a.bin');
  const ask = vi.spyOn(dialog, 'showSaveDialog').mockResolvedValue({ canceled: false, filePath });
  const offer = ['embeddedBrowser:downloadOffered', guest.id, { name: 'a.bin', host: 'files.example' }];
  const session = getBrowserSession();
  const download = async (start: () => Promise<unknown>) => {
    const begun = once(session, 'will-download');
    await start();
    return begun;
  };

  const byScript = () => guest.executeJavaScript(`document.links[0].click(); 0`);
  await download(byScript);
  await download(byScript);
  expect([tellHost.mock.calls, ask.mock.calls]).toEqual([[offer], []]);
  browser.answerDownload(guest.id, false);
  await download(async () => files.use('browser_click', { ref: await files.ref('Save') }));
  expect([tellHost.mock.calls, ask.mock.calls]).toEqual([[offer, offer], []]);

  const [, accepted] = await download(async () => browser.answerDownload(guest.id, true));
  await once(accepted, 'done');
  expect(readFileSync(filePath, 'utf8')).toBe('bytes');
  const [, clicked] = await download(() => guest.executeJavaScript(`document.links[0].click(); 0`, true));
  await once(clicked, 'done');
  expect(ask).toHaveBeenCalledTimes(2);
});
