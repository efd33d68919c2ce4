/*
 * Checks the layout of slides from blocks to finished files. One set of rules is laid out, then
 * set as a PDF and written as a presentation, and both must have the same slides as slidesOf
 * finds.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { Block } from '../../processing/markup-blocks.ts';
import { readOpenXml } from '../../processing/office/open-xml.ts';
import { toPresentation } from './presentation.ts';
import { setPdf } from './set-pdf.ts';
import { layOutSlides, slidesOf } from './slides.ts';

const paragraph = (text: string): Block => ({ kind: 'paragraph', text });
/**
 * "Travel" has nothing below it, the paragraphs grow with their number, and the table is too long
 * for one slide, so that each way of splitting occurs.
 */
const rules: Block[] = [
  { kind: 'heading', text: 'Travel' },
  { kind: 'heading', text: 'Hotels' },
  paragraph('Up to 90 a night. Ask first.'),
  ...Array.from({ length: 20 }, (_, i) =>
    paragraph(`숙박비 규정 ${i}: ${'하루 9만 원까지 준다 '.repeat(i)}`),
  ),
  { kind: 'heading', text: 'Prices' },
  {
    kind: 'table',
    rows: Array.from({ length: 40 }, (_, i) => [`Town ${i}`, `${i * 10}`, 'per night '.repeat(i % 9).trim()]),
  },
];

test('what has no room on a slide goes on, under the same title, and each slide is one page', async () => {
  const blocks = layOutSlides(rules);
  const slides = slidesOf(blocks);
  expect(slides.slice(0, 2).map((slide) => slide.slice(0, 3))).toEqual([
    [{ kind: 'heading', text: 'Travel' }],
    [
      { kind: 'heading', text: 'Hotels' },
      { kind: 'paragraph', text: 'Up to 90 a night.', mark: '•' },
      { kind: 'paragraph', text: 'Ask first.', mark: '•' },
    ],
  ]);
  // Continued slides repeat a title, so the set of titles must not grow.
  expect(new Set(slides.map(([title]) => title?.kind === 'heading' && title.text))).toEqual(
    new Set(['Travel', 'Hotels', 'Prices']),
  );
  expect(slides.length).toBeGreaterThan(5);
  // Laying out a second time must change nothing, as marked items and tables that fit are kept.
  expect(layOutSlides(blocks)).toEqual(blocks);

  const folder = mkdtempSync(join(tmpdir(), 'torvan-slides-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // An estimate that is too low would let a slide run over, and give more pages than slides.
  expect(await setPdf(slides, join(folder, 'slides.pdf'), 'slide')).toBe(slides.length);

  const file = await toPresentation({ title: 'Travel', blocks });
  expect(readOpenXml(file)).toEqual({ sections: slides, pageSize: 'slide' });
});
