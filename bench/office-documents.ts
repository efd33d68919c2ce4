import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import PDFDocument from 'pdfkit';
import { readOpenXml } from '#service/processing/office/open-xml.ts';
import { typesetPdf } from '#service/processing/typesetting/typeset-pdf.ts';

/**
 * What it takes to set an office document as pages. Beside it stands the same text in a font that every reader has, whose
 * letters are only lined up.
 */

const ROUNDS = 30;
/** Times the least. */
const LIMIT = 15;

const file = new URL('../service/samples/UK%20office/Employee%20handbook.docx', import.meta.url);
const layout = readOpenXml(readFileSync(file));
const texts = layout.sections
  .flat()
  .flatMap((block) => (block.kind === 'table' ? block.rows.flat() : [block.text]));
const folder = mkdtempSync(join(tmpdir(), 'torvan-bench-'));

const measured = await computingMs(() => typesetPdf(layout, folder));
const atBest = await computingMs(async () => {
  const pdf = new PDFDocument();
  for (const text of texts) pdf.text(text);
  pdf.end();
  await pdf.toArray();
});
rmSync(folder, { recursive: true });
console.table({ 'ms a document': { measured, 'at best': atBest, limit: atBest * LIMIT } });
if (measured > atBest * LIMIT) process.exitCode = 1;

/** Of the quicker half, once everything is loaded. */
async function computingMs(work: () => Promise<unknown>): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const before = process.cpuUsage();
    await work();
    const { user, system } = process.cpuUsage(before);
    times.push((user + system) / 1000);
  }
  return times.toSorted((a, b) => a - b)[Math.floor(ROUNDS / 4)] ?? Number.NaN;
}
