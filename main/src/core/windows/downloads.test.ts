import { EventEmitter } from 'node:events';
import { shell, type WebContents } from 'electron';
import { beforeEach, expect, test, vi } from 'vitest';
import { attachDownloadHandler } from './downloads.ts';
import { FakePage } from './testing/fake-window.ts';

const openPath = vi.fn();
const showItemInFolder = vi.fn();

beforeEach(() => {
  openPath.mockReset().mockResolvedValue('');
  showItemInFolder.mockReset();
  Object.assign(shell, { openPath, showItemInFolder });
});

function download(page: FakePage, source: FakePage, savePath: string, state = 'completed') {
  const item = Object.assign(new EventEmitter(), { getSavePath: () => savePath });
  page.session.emit('will-download', {}, item, source);
  item.emit('done', {}, state);
}

function watchedPage(): FakePage {
  const page = new FakePage();
  attachDownloadHandler(page as unknown as WebContents);
  return page;
}

test('a document opens, a program is only shown', () => {
  const page = watchedPage();
  const programs = [
    '/d/setup.exe',
    '/d/Setup.MSI',
    '/d/run.command',
    '/d/install.exe. ',
    '/d/tool.jar',
    '/d/a.pdf.lnk',
    '/d/prices.xll',
    '/d/report.inetloc',
    '/d/wifi.mobileconfig',
  ];
  for (const file of ['/d/report.pdf', '/d/README', ...programs]) download(page, page, file);
  expect(openPath.mock.calls.flat()).toEqual(['/d/report.pdf', '/d/README']);
  expect(showItemInFolder.mock.calls.flat()).toEqual(programs);
});

test("other pages' downloads, cancelled ones and those after the page has gone are left alone", () => {
  const page = watchedPage();
  download(page, new FakePage(), '/d/a.pdf');
  download(page, page, '/d/b.pdf', 'cancelled');
  download(page, page, '');
  page.emit('destroyed');
  download(page, page, '/d/c.pdf');
  expect(openPath).not.toHaveBeenCalled();
});

test.each([
  ['an error text', async () => 'no application'],
  ['a failure', async () => Promise.reject(new Error('denied'))],
])('%s of the system shows the file instead', async (_name, answer) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  openPath.mockImplementation(answer);
  const page = watchedPage();
  download(page, page, '/d/a.pdf');
  await vi.waitFor(() => expect(showItemInFolder).toHaveBeenCalledWith('/d/a.pdf'));
});
