// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { canvasSchema } from './extensions.ts';
import { canonicalizeCanvasHtml, htmlOf, readDocument } from './html.ts';
import { RandomDocument } from './testing/random-document.ts';

const SEEDS = Number(process.env.CANVAS_SEEDS ?? 100);

test('documents at random read back as they were', () => {
  for (let seed = 1; seed <= SEEDS; seed += 1) {
    const doc = new RandomDocument(seed).doc();
    const html = htmlOf(doc);
    expect(readDocument(canvasSchema, html).toJSON(), `seed ${seed}`).toEqual(doc.toJSON());
    expect(canonicalizeCanvasHtml(html), `seed ${seed}`).toBe(html);
  }
});

test('markup at random settles at once', () => {
  for (let seed = 1; seed <= SEEDS; seed += 1) {
    const html = new RandomDocument(seed).markup(4);
    const settled = canonicalizeCanvasHtml(html);
    expect(canonicalizeCanvasHtml(settled), `seed ${seed}: ${html}`).toBe(settled);
  }
});
