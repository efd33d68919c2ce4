// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { canvasSchema } from './extensions.ts';
import { canonicalizeCanvasHtml, htmlOf, readDocument } from './html.ts';
import { RandomDocument } from './testing/random-document.ts';

/**
 * Must be a number: with NaN, neither loop would run a single time.
 */
const SEEDS = Number(process.env.CANVAS_SEEDS ?? 100);

test('random documents are the same after they are stored and loaded', () => {
  for (let seed = 1; seed <= SEEDS; seed += 1) {
    const doc = new RandomDocument(seed).doc();
    const html = htmlOf(doc);
    // The message names the seed, from which the same document can be created again.
    expect(readDocument(canvasSchema, html).toJSON(), `seed ${seed}`).toEqual(doc.toJSON());
    expect(canonicalizeCanvasHtml(html), `seed ${seed}`).toBe(html);
  }
});

// The first conversion may change anything, as the markup is arbitrary. Its result must then stay
// as it is.
test('random markup doesn’t change any more after it was converted once', () => {
  for (let seed = 1; seed <= SEEDS; seed += 1) {
    const html = new RandomDocument(seed).markup(4);
    const settled = canonicalizeCanvasHtml(html);
    expect(canonicalizeCanvasHtml(settled), `seed ${seed}: ${html}`).toBe(settled);
  }
});
