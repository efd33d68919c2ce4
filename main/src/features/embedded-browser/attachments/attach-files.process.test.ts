import { existsSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { app } from 'electron';
import { expect, onTestFinished, test, vi } from 'vitest';
import { listenLocally } from '../../../core/net/listen-locally.ts';
import { openEmbeddedBrowser, withWebsites } from '../testing/open-embedded-browser.ts';
import { page, paths } from '../testing/pages.ts';

const movedTo =
  (location: string): ReturnType<typeof page> =>
  (_request, response) =>
    response.writeHead(302, { location }).end();

withWebsites({
  'form.example': page(`<title>Form</title>
    <button onclick="several.click()">Add files</button>
    <input id="several" type="file" multiple hidden onchange="tell(this)">
    <input type="file" aria-label="Picture" onchange="tell(this)">
    <button>Other</button>
    <form method="post" action="/paid"><button>Order</button></form>
    <script>async function tell({ files }) {
      document.title = (await Promise.all([...files].map(async (file) => file.name + ' ' + await file.text()))).join();
    }</script>`),
  'files.torvan.example': paths({
    '/': (_request, response) => response.end('text'),
    '/moved': movedTo('/further'),
    '/unencrypted': movedTo('http://form.example/'),
  }),
});

const file = (name: string, path = '') => ({ url: `https://files.torvan.example/${path}`, name });

async function openForm() {
  const form = await (await openEmbeddedBrowser()).open('http://form.example/');
  return async (name: string, ...files: object[]) => {
    const answer = await form.use('browser_attach_files', { ref: await form.ref(name), files }).catch(String);
    return [typeof answer === 'string' ? answer : answer.attached, form.guest.getTitle()];
  };
}

test('files are put into the file input that the element opens, if it accepts them', async () => {
  const attach = await openForm();
  const sizes = [
    { name: '보고서.txt', size_bytes: 4 },
    { name: 'a_b.txt', size_bytes: 4 },
  ];
  const title = '보고서.txt text,a_b.txt text';
  expect(await attach('Add files', file('보고서.txt'), file('a/b.txt', 'moved'))).toEqual([sizes, title]);
  expect(await attach('Picture', file('d.txt'), file('e.txt'))).toEqual(['Error: single_file_only', title]);
  expect(await attach('Other', file('f.txt'))).toEqual(['Error: not_attachable', title]);
  expect(await attach('Other')).toEqual(['Error: invalid_attach_files', title]);
  expect(await attach('Picture', file('c.txt'))).toEqual([[{ name: 'c.txt', size_bytes: 4 }], 'c.txt text']);
});

test('consent to attach files is none to send the form whose button was named for it', async () => {
  const form = await (await openEmbeddedBrowser()).open('http://form.example/');
  const input = { ref: await form.ref('Order'), files: [file('a.txt')] };
  const attaching = { kind: 'attach', label: 'a.txt', host: 'form.example' } as const;
  expect(await form.ask('browser_attach_files', input, [attaching])).toMatchObject({
    needs: { kind: 'send', label: 'Order', host: 'form.example' },
  });
});

test('signing out deletes the attached files', async () => {
  const browser = await openEmbeddedBrowser();
  const form = await browser.open('http://form.example/');
  await form.use('browser_attach_files', { ref: await form.ref('Picture'), files: [file('a.txt')] });
  const folder = join(app.getPath('userData'), 'browser-uploads');
  expect(existsSync(folder)).toBe(true);
  await browser.clearEmbeddedBrowserStorage();
  expect(existsSync(folder)).toBe(false);
});

test('a download that is redirected to http is refused', async () => {
  const attach = await openForm();
  const answer = await attach('Picture', file('a.txt', 'unencrypted'));
  expect(answer).toEqual(['Error: attach_download_failed', 'Form']);
});

test('nothing is downloaded from a server on this machine', async () => {
  const onConnection = vi.fn((socket: Socket) => socket.destroy());
  const local = createServer(onConnection);
  onTestFinished(() => void local.close());
  const url = `https://127.0.0.1:${await listenLocally(local)}/`;
  const attach = await openForm();
  expect(await attach('Picture', { url, name: 'a' })).toEqual(['Error: attach_download_failed', 'Form']);
  expect(onConnection).not.toHaveBeenCalled();
});
