import { BrowserWindow, dialog } from 'electron';
import { expect, test } from 'vitest';
import { hasDisplayPrograms } from '#scripts/lib/test-programs.ts';
import { withDisplay } from '../../testing/with-display.ts';

const isAvailable = hasDisplayPrograms();
const onDisplay = withDisplay(isAvailable);

test.skipIf(!isAvailable)('a dialog keeps before its window, whose page goes on meanwhile', async () => {
  const display = onDisplay();
  const window = new BrowserWindow({ width: 1000, height: 700 });
  await window.loadURL('data:text/html,<title>Owner</title><body onkeydown="document.title = event.key">');
  await display.untilActive('Owner');
  const options = { title: 'Asked', message: 'Sure?', buttons: ['Yes', 'No'], defaultId: 1, cancelId: 0 };

  const answer = dialog.showMessageBox(window, options);
  await display.untilActive('Asked');
  expect(await window.webContents.executeJavaScript('document.title')).toBe('Owner');
  // Beside the dialog, on the window.
  await display.click(200, 600);
  await display.untilActive('Asked');
  await display.press('Return');
  expect(await answer).toMatchObject({ response: 1 });
  expect(window.webContents.getTitle()).toBe('Owner');

  const stop = new AbortController();
  const stopped = dialog.showMessageBox(window, { ...options, signal: stop.signal });
  await display.untilActive('Asked');
  stop.abort();
  expect(await stopped).toMatchObject({ response: 0 });
  await display.untilActive('Owner');
});
