import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { chromium } from 'playwright-core';

const VARIANTS = ['ko-light', 'en-light', 'ko-dark', 'en-dark'];

/** Side by side as many states as fit: two of a narrow window, one of a wide one. */
const style = `
  body { display: flex; flex-wrap: wrap; gap: 24px; width: 2760px; margin: 24px; background: #d9dade; }
  section { display: grid; grid-template-columns: repeat(4, auto); gap: 8px; align-items: start; }
  h2 { grid-column: 1 / -1; margin: 0; color: #1d1e21; font: 600 16px system-ui, sans-serif; }
  img { display: block; max-width: 680px; max-height: 430px; }
`;

/** Shows all pictures of a page side by side: as `<page>.html`, and as one picture of it. */
export async function writeContactSheets(folder: string, pages: readonly string[], executablePath: string) {
  const files = readdirSync(folder);
  const browser = await chromium.launch({ executablePath });
  // One after another, with time for a busy machine: a sheet may hold a hundred pictures.
  for (const page of pages) {
    const names = files.filter((file) => file.startsWith(`${page}-`) && file.endsWith('.png'));
    if (names.length === 0) continue;
    const sheet = join(folder, page);
    writeFileSync(`${sheet}.html`, contactSheet(names));
    const tab = await browser.newPage({ viewport: { width: 2808, height: 900 } });
    tab.setDefaultTimeout(300_000);
    await tab.goto(pathToFileURL(`${sheet}.html`).href);
    await tab.screenshot({ path: `${sheet}.png`, fullPage: true });
    await tab.close();
  }
  await browser.close();
}

function contactSheet(names: readonly string[]): string {
  const states = new Set(names.map((name) => name.replace(/-(ko|en)-(light|dark)\.png$/, '')));
  const rows = [...states].map((state) => {
    const pictures = VARIANTS.map((variant) => `${state}-${variant}.png`);
    return `<section><h2>${state}</h2>${pictures.map((file) => `<a href="${file}"><img src="${file}"></a>`).join('')}</section>`;
  });
  return `<!doctype html><meta charset="utf-8"><style>${style}</style>${rows.join('\n')}`;
}
