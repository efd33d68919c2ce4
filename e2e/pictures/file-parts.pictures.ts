/*
 * Has answers make a Word document, an Excel file and slides in one chat, and asks for a change to
 * a chosen part of each. A round asks for the file, opens it from its card, chooses the part and
 * types the change. The first two rounds also send it and wait for version 2; the last stops with
 * the request typed.
 */
import { questionField } from '../steps/ask.ts';
import { CELLS } from '../steps/marked-cells.ts';
import { openSample } from './open-sample.ts';
import { expect, scene } from './studio.ts';

/**
 * The texts of a language depend on each other: the passage has to occur in the document that its
 * request makes, and the change has to fit the passage or the range.
 */
const requests = {
  en: {
    document: 'Make a Word document of the launch meeting',
    file: /Launch meeting\.docx/,
    passage: /15 September/,
    change: 'Replace 15 September with 6 October',
    sheet: 'Put the spare part stock into an Excel file',
    sheetFile: /\.xlsx/,
    range: 'D2:D4',
    cells: 'Raise it by 10%',
    slides: 'Turn the launch meeting into slides',
    slide: 'Delete this slide',
  },
  ko: {
    document: '사무실 임대차 계약서를 워드 문서로 만들어 줘',
    file: /계약서\.docx/,
    passage: /보증금/,
    change: '보증금을 계약 보증금으로 바꿔 줘',
    sheet: '사무실 임대차 계약서의 월세를 엑셀로 만들어 줘',
    sheetFile: /\.xlsx/,
    range: 'B4',
    cells: '이 행을 지워 줘',
    slides: '사무실 임대차 계약서를 발표 자료로 만들어 줘',
    slide: '이 슬라이드를 지워 줘',
  },
} as const;

scene(
  'a part of a file that an answer made, chosen for a change',
  async ({ open, take, t, language, service }) => {
    const page = await open('workspace', service.account);
    await openSample(page, language);
    const { document, file, passage, change, sheet, sheetFile, range, cells, slides, slide } =
      requests[language];
    const ask = async (question: string) => {
      await questionField(page).fill(question);
      await questionField(page).press('Enter');
    };
    // Locators are looked up at each use, so these two, defined once, find the newest button and
    // the newest answer in every round.
    const attach = page.getByRole('button', { name: t('chat:fileRevisionAttach') }).last();
    const card = (name: RegExp) => page.locator('article').last().getByRole('button', { name }).first();

    await ask(document);
    await card(file).click();
    const line = page.locator('.textLayer span').getByText(passage).first();
    // Three clicks select the whole line, which needs no dragging between coordinates.
    await line.click({ clickCount: 3 });
    await take(page, 'passage-selected');
    await attach.click();
    // Types at the cursor and keeps what the field already holds, where fill would replace it.
    await questionField(page).pressSequentially(change);
    await take(page, 'passage', { everySize: true });
    await questionField(page).press('Enter');
    await expect(page.getByText(t('viewers:previewUpdatedToVersion', { version: 2 }))).toBeVisible();
    await take(page, 'passage-changed');

    await ask(sheet);
    await card(sheetFile).click();
    const field = page.getByRole('textbox', { name: t('chat:fileRevisionCellRange') });
    await expect(page.locator(`[data-ui="excel-viewer.grid"] ${CELLS}`).first()).toBeVisible();
    await take(page, 'cells-none');
    await field.fill(range);
    // Enter confirms the range; this round does without the attach button.
    await field.press('Enter');
    await questionField(page).pressSequentially(cells);
    await take(page, 'cells', { everySize: true });
    await questionField(page).press('Enter');
    await expect(page.getByText(t('viewers:previewUpdatedToVersion', { version: 2 }))).toBeVisible();
    // The message about version 2 can come before the new cells are there, so the picture also
    // waits for the network to fall quiet and the loading text to go.
    await page.waitForLoadState('networkidle');
    await expect(page.getByText(t('viewers:fileLoading'))).toBeHidden();
    await take(page, 'cells-changed');

    await ask(slides);
    await card(/\.pptx/).click();
    // Moves on from the first slide, so that the request concerns the slide in view.
    await page.getByRole('document', { name: /\.pptx/ }).press('PageDown');
    await take(page, 'slide-on-view', { everySize: true });
    await attach.click();
    await questionField(page).pressSequentially(slide);
    await take(page, 'slide');
  },
);
