// @vitest-environment jsdom
import type { IDialogPartMethodOptions, IDialogService } from '@univerjs/preset-sheets-core';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import '#renderer/shared/testing/missing-features.ts';
import { pinFindDialogToViewer } from './find-dialog.ts';

let viewer: HTMLElement;
let bounds: DOMRect;
let resized: () => void;

beforeEach(() => {
  document.body.innerHTML = `<div id="viewer"></div>`;
  viewer = document.getElementById('viewer') as HTMLElement;
  bounds = new DOMRect(100, 50, 600, 400);
  // jsdom does no layout, so the rectangle is supplied here. The variable is read at each call,
  // which lets a test move the viewer by assigning bounds.
  viewer.getBoundingClientRect = () => bounds;
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(callback: () => void) {
        // Keeps the callback so that a test can report a resize by hand.
        resized = callback;
      }
      observe() {}
      disconnect() {}
    },
  );
});
afterEach(() => vi.unstubAllGlobals());

test('the find dialog follows its viewer, and closes when that has no room', async () => {
  let tell: (dialogs: IDialogPartMethodOptions[]) => void = () => {};
  let dialog = {
    id: 'DESKTOP_FIND_REPLACE_DIALOG',
    open: true,
    onClose: vi.fn(),
  } as IDialogPartMethodOptions;
  const dialogs = {
    open: vi.fn((next: IDialogPartMethodOptions) => {
      // Feeds the placed dialog back to the subscriber, which schedules a second check; that one
      // must find nothing to change.
      dialog = next;
      tell([dialog]);
    }),
    close: vi.fn(),
    getDialogs$: () => ({
      subscribe(listener: typeof tell) {
        tell = listener;
        return { unsubscribe() {} };
      },
    }),
  };
  using _pinned = pinFindDialogToViewer(viewer, dialogs as unknown as IDialogService);

  tell([dialog]);
  // The first turn places the dialog and the second runs the check that this sets off, so a
  // needless second opening would be counted.
  await Promise.resolve();
  await Promise.resolve();
  expect(dialogs.open).toHaveBeenCalledOnce();
  // The right edge is at 700, so left is 700 - 350 - 12 = 338; the top is 50 + 12 and the greatest
  // height 400 - 24.
  expect(dialog).toMatchObject({
    draggable: false,
    width: 350,
    style: { left: 338, top: 62, maxHeight: 376 },
  });

  bounds = new DOMRect(100, 50, 200, 400);
  resized();
  await Promise.resolve();
  // The right edge is now at 300: 200 - 24 leaves a width of 176, and 300 - 176 - 12 gives 112.
  expect(dialog).toMatchObject({ width: 176, style: { left: 112 } });

  bounds = new DOMRect(100, 50, 0, 400);
  resized();
  await Promise.resolve();
  expect(dialog.onClose).toHaveBeenCalledOnce();
  expect(dialogs.close).toHaveBeenCalledWith('DESKTOP_FIND_REPLACE_DIALOG');
});
