// @vitest-environment jsdom
import type { PDFViewer } from 'pdfjs-dist/types/web/pdf_viewer.component.js';
import { expect, test, vi } from 'vitest';
import { presentPages } from './presentation.ts';

const press = () => window.dispatchEvent(new KeyboardEvent('keydown', { key: 'PageDown' }));

test.each([
  ['presented no more', (container: HTMLElement) => container],
  ['closed while they are presented', () => document],
])('pages that are %s stand as before, and leave the keys to others', async (_how, targetOf) => {
  const container = document.body.appendChild(document.createElement('div'));
  container.requestFullscreen = async () => {
    Object.assign(document, { fullscreenElement: container });
  };
  const before = { currentScaleValue: 'auto', scrollMode: 1, spreadMode: 2 };
  const viewer = { container, ...before };
  const turn = vi.fn();
  await presentPages(viewer as unknown as PDFViewer, turn);
  press();
  Object.assign(document, { fullscreenElement: null });
  targetOf(container).dispatchEvent(new Event('fullscreenchange', { bubbles: true }));
  press();
  expect(turn).toHaveBeenCalledTimes(1);
  expect(viewer).toEqual({ container, ...before });
});

test('Escape ends the presentation', async () => {
  const container = document.body.appendChild(document.createElement('div'));
  container.requestFullscreen = async () => {};
  document.exitFullscreen = vi.fn(async () => {});
  await presentPages({ container } as unknown as PDFViewer, vi.fn());
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  expect(document.exitFullscreen).toHaveBeenCalledOnce();
});
