import { EventEmitter } from 'node:events';
import { shell, type WebContents } from 'electron';
import { beforeEach, expect, test, vi } from 'vitest';
import { attachDownloadHandler } from './downloads.ts';
import { FakePage } from './testing/fake-window.ts';

const openPath = vi.fn();
const showItemInFolder = vi.fn();

beforeEach(() => {
  tellEnd.mockReset();
  openPath.mockReset().mockResolvedValue('');
  showItemInFolder.mockReset();
  Object.assign(shell, { openPath, showItemInFolder });
});

const tellEnd = vi.fn();

function begin(page: FakePage, source: FakePage, savePath: string, size = 10) {
  const item = new EventEmitter();
  const cancel = () => item.emit('done', {}, 'cancelled');
  page.session.emit(
    'will-download',
    {},
    Object.assign(item, {
      getSavePath: () => savePath,
      getURL: () => `https://files.example${savePath}`,
      getTotalBytes: () => size,
      getReceivedBytes: () => 0,
      cancel,
    }),
    source,
  );
  return item;
}

function download(page: FakePage, source: FakePage, savePath: string, state = 'completed') {
  begin(page, source, savePath).emit('done', {}, state);
}

function watchedPage(): FakePage {
  const page = new FakePage();
  attachDownloadHandler(page as unknown as WebContents, { downloadBegun() {}, downloadEnded: tellEnd });
  return page;
}

test('documents are opened, other files are only shown in their folder', () => {
  const page = watchedPage();
  const documents = ['/d/report.pdf', '/d/견적서.HWPX', '/d/chart.png'];
  const others = [
    'setup.exe',
    'a.pdf.lnk',
    'a.pdf. ',
    'box.wsb',
    'desk.rdp',
    'macro.docm',
    'letter.doc',
    'prices.XLS',
    'talk.ppt',
    'q.iqy',
    'page.html',
    'chart.svg',
    'README',
  ];
  const otherPaths = others.map((name) => `/d/${name}`);
  for (const file of [...documents, ...otherPaths]) download(page, page, file);
  expect(openPath.mock.calls.flat()).toEqual(documents);
  expect(showItemInFolder.mock.calls.flat()).toEqual(otherPaths);
});

test('ignores downloads of other pages, cancelled ones, and those that end after the page is gone', () => {
  const page = watchedPage();
  download(page, new FakePage(), '/d/a.pdf');
  download(page, page, '/d/b.pdf', 'cancelled');
  download(page, page, '');
  page.emit('destroyed');
  download(page, page, '/d/c.pdf');
  expect(openPath).not.toHaveBeenCalled();
  expect(tellEnd.mock.calls).toEqual([
    ['https://files.example/d/b.pdf', 'cancelled'],
    ['https://files.example', 'completed'],
  ]);
});

test('an interrupted download is reported once, resumable or not', async () => {
  const page = watchedPage();
  download(page, page, '/d/a.pdf', 'interrupted');
  begin(page, page, '/d/b.pdf').emit('updated', {}, 'interrupted');
  begin(page, page, '/c.pdf', Number.MAX_SAFE_INTEGER).emit('done', {}, 'interrupted');
  await expect.poll(() => tellEnd.mock.calls).toHaveLength(3);
  expect(tellEnd.mock.calls).toEqual(
    expect.arrayContaining([
      ['https://files.example/d/a.pdf', 'interrupted'],
      ['https://files.example/d/b.pdf', 'interrupted'],
      ['https://files.example/c.pdf', 'diskFull'],
    ]),
  );
  expect(openPath).not.toHaveBeenCalled();
});

test.each([
  ['an error text', async () => 'no application'],
  ['a failure', async () => Promise.reject(new Error('denied'))],
])('%s of the system shows the file instead', async (_name, answer) => {
  openPath.mockImplementation(answer);
  const page = watchedPage();
  download(page, page, '/d/a.pdf');
  await expect.poll(() => showItemInFolder).toHaveBeenCalledWith('/d/a.pdf');
});
