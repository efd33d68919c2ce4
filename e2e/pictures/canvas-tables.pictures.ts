import type { Page } from '@playwright/test';
import { developmentScene as scene } from './development-scene.ts';
import { expect } from './studio.ts';

const plans = {
  en: [
    ['Task', 'Owner', 'Due', 'Cost'],
    ['Laboratory certificate', 'Priya Lowther', '20 June', '£4,200'],
    ['Corrected boxes', 'Callum Birtwhistle', '29 August', '£2,950'],
  ],
  ko: [
    ['할 일', '담당', '기한', '비용'],
    ['먹는물 적합 판정 인증서', '한도윤', '6월 20일', '540만 원'],
    ['포장 상자 재인쇄', '남궁선우', '8월 29일', '380만 원'],
  ],
};

function planIn(language: keyof typeof plans): string {
  const rows = plans[language].map((row, index) => {
    const look = index === 0 ? ' data-canvas-header-background="gray"' : '';
    const cells = row.map((text, column) => {
      const align = column === 3 ? ' style="text-align: right"' : '';
      return index === 0 ? `<th${look}${align}>${text}</th>` : `<td${align}>${text}</td>`;
    });
    return `<tr>${cells.join('')}</tr>`;
  });
  return `<p></p><p></p><table data-canvas-col-widths="3600,2800,1800,1800">${rows.join('')}</table><p></p>`;
}

async function centreOf(page: Page, name: string): Promise<[x: number, y: number]> {
  const box = await page.getByRole('button', { name, exact: true }).first().boundingBox();
  if (!box) throw new Error(`"${name}" is not there`);
  return [box.x + box.width / 2, box.y + box.height / 2];
}

scene('a table and its tools', async ({ page, developmentPages, language, t, take }) => {
  await page.setViewportSize({ width: 900, height: 560 });
  await developmentPages.open(page, { language, tables: planIn(language) });
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  const cell = (row: number, column: number) => page.locator(`tr:nth-child(${row}) > :nth-child(${column})`);
  await cell(3, 2).click();
  await take(page, 'bars');

  await cell(3, 2).dragTo(cell(3, 3));
  await press(t('common:canvas.table.cellMenu'));
  await press(t('common:canvas.table.borderCell'));
  await press(t('common:canvas.table.borderOuter'));
  await press(t('common:canvas.table.borderCell'));
  await expect(page.locator('[aria-pressed="true"]')).toHaveCount(5);
  await take(page, 'cell-menu');

  // As long as the button is held, the pictures show the drag.
  await cell(3, 2).click();
  const [x, y] = await centreOf(page, t('common:canvas.table.selectColumn'));
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + 160, y + 20, { steps: 4 });
  await take(page, 'move', { keepPointer: true });
  await page.keyboard.press('Escape');
  await page.mouse.up();
  await page.mouse.move(...(await centreOf(page, t('common:canvas.table.resizeColumn'))));
  await expect(page.getByRole('tooltip')).toBeVisible();
  await take(page, 'resize', { keepPointer: true });
});
