import { once } from 'node:events';
import { afterEach, expect, test } from 'vitest';
import { withBrowser } from '#chromium-shell/testing/with-browser.ts';
import { Processes } from '../processes/processes.ts';
import { createRealWindows } from '../windows/testing/real-windows.ts';
import { PageStream } from './page-stream.ts';
import { createSender } from './senders.ts';

withBrowser();

const processes = new Processes();
afterEach(() => processes.dispose());

const LINE_COUNT = 1_000_000;
const program = `for (let i = 0; i < ${LINE_COUNT}; i += 1000)
  process.stdout.write(Array.from({ length: 1000 }, (_, n) => i + n + '\\n').join(''));`;

test('a slow page pauses the program, and receives its whole output in order', async () => {
  const windowManager = await createRealWindows();
  const window = windowManager.createWindow('workspace');
  const page = window.webContents;
  await once(page, 'did-finish-load');
  await page.executeJavaScript(`
    output = '';
    isReady = new Promise((resolve) => { takeAll = resolve; });
    torvan.code.setListener('terminalData', async ({ data }) => {
      await isReady;
      output += data;
    });
    0`);

  const running = await processes.start(process.execPath, ['-e', program]);
  const stdout = running.child.stdout?.setEncoding('utf8');
  if (!stdout) throw new Error('The program has no output');
  const stream = new PageStream(stdout, (data) =>
    createSender(window).code.terminalData({ id: 'terminal', data }),
  );
  stdout.on('data', (text) => stream.write(text));
  const end = once(stdout, 'end');

  await expect.poll(() => stdout.isPaused()).toBe(true);
  expect(running.hasExited).toBe(false);
  expect(await page.executeJavaScript('output.length')).toBe(0);

  await page.executeJavaScript('takeAll()');
  await end;
  await stream.finished();
  const firstWrongLine = await page.executeJavaScript(
    `output.split('\\n').findIndex((line, i) => line !== String(i))`,
  );
  // Behind the last line there is nothing any more.
  expect(firstWrongLine).toBe(LINE_COUNT);
});
