import type { Page } from '@playwright/test';
import { serveTestWebsites } from '#chromium-shell/testing/test-websites.ts';
import { signIn } from '../steps/sign-in.ts';
import { LABORATORY, waterLaboratory } from '../steps/water-laboratory.ts';
import { openSample } from './open-sample.ts';
import { expect, scene } from './studio.ts';

const UNREACHABLE = 'nobody.torvan.example';
const ARCHIVE = 'archive.torvan.example';
const address = `https://${LABORATORY}`;

const BILLS = 'bills.torvan.example';

const texts = {
  en: {
    open: `Open ${address}/request`,
    send: 'Put "GW-200" in product and send it',
    bills: ['Invoice 13 · Water test · £340.00', 'Invoice 14 · Filters · £86.50'],
    cancel: 'Cancel',
    press: `Open https://${BILLS} and press "Cancel" of "Filters"`,
    list: `Open ${address}/certificates`,
  },
  ko: {
    open: `${address}/request 열어 줘`,
    send: '제품은 GW-200으로 채우고 보내 줘',
    bills: ['청구서 13 · 수질 검사 · 340,000원', '청구서 14 · 필터 · 86,500원'],
    cancel: '취소',
    press: `https://${BILLS} 열고 필터의 취소 버튼을 눌러 줘`,
    list: `${address}/certificates 열어 줘`,
  },
};

const part = (page: Page, name: string) => page.locator(`[data-ui="embedded-browser.${name}"]`);

/** Bills that a script cancels, without another page. */
const billsPage = ({ bills, cancel }: (typeof texts)['en']) => `<!doctype html><title>${BILLS}</title>
  <style>body { font: 14px/40px sans-serif; margin: 32px } p { display: flex; justify-content: space-between; margin: 0 }</style>
  ${bills.map((bill, index) => `<p><span>${bill}</span><button onclick="fetch('/api/invoices/${index + 13}/cancel', { method: 'POST' })">${cancel}</button></p>`).join('')}`;

// Needs a window of its own, since web views have to be enabled when a window is created.
scene('the browser beside the chat', async ({ application, take, t, language, service }) => {
  const sites = await serveTestWebsites({
    [LABORATORY]: waterLaboratory(language).site,
    [ARCHIVE]: (_request, response) => {
      response.setHeader('content-disposition', 'attachment; filename="GW-200 test report.zip"').end('text');
    },
    [BILLS]: (_request, response) =>
      response.setHeader('content-type', 'text/html; charset=utf-8').end(billsPage(texts[language])),
    [UNREACHABLE]: (_request, response) => void response.destroy(),
  });
  await application.start(...sites.switches);
  const page = await signIn(application, service.account);
  await page.evaluate((value) => window.torvan.config.set('language', value), language);
  await page.setViewportSize({ width: 1440, height: 900 });
  await openSample(page, language);
  const ask = async (text: string) => {
    const question = page.locator('[contenteditable="true"]').and(page.locator(':visible'));
    await question.fill(text);
    await question.press('Enter');
  };
  const goTo = async (url: string) => {
    await part(page, 'address').fill(url);
    await part(page, 'address').press('Enter');
  };
  await page.getByRole('button', { name: t('content:mainContent.browser.openButton') }).click();
  await expect(part(page, 'tab')).toHaveCount(1);
  await take(page, 'new-tab');
  await goTo(UNREACHABLE);
  await expect(page.getByText(t('content:mainContent.browser.notOpened'))).toBeVisible();
  await take(page, 'not-opened');

  await goTo(ARCHIVE);
  await expect(part(page, 'download')).toBeVisible();
  await take(page, 'download');
  await part(page, 'decline').click();

  await ask(texts[language].open);
  await expect(part(page, 'tab')).toHaveCount(2);
  await expect(page.getByRole('button', { name: t('chat:sendMessage') })).toBeVisible();
  await ask(texts[language].send);
  await expect(part(page, 'confirmation')).toBeVisible();
  await take(page, 'confirmation');
  await part(page, 'decline').click();
  await expect(page.getByRole('button', { name: t('chat:sendMessage') })).toBeVisible();
  await take(page, 'declined');

  await ask(texts[language].press);
  await expect(part(page, 'confirmation')).toContainText('invoices/14');
  await take(page, 'row');
  await part(page, 'decline').click();
  await expect(page.getByRole('button', { name: t('chat:sendMessage') })).toBeVisible();

  await ask(texts[language].list);
  await expect(part(page, 'acting')).toBeVisible();
  await take(page, 'acting');
  await part(page, 'take-control').click();
  await expect(part(page, 'acting')).toBeHidden();
  await take(page, 'control');

  for (let tabs = 2; tabs < 9; tabs++) {
    await part(page, 'new-tab').click();
    await goTo(`${address}/request`);
    await expect(part(page, 'tab').last()).not.toHaveText(t('content:mainContent.browser.untitledTab'));
  }
  await expect(part(page, 'tab').last()).toBeInViewport({ ratio: 1 });
  await take(page, 'many-tabs', { everySize: true });
  sites.close();
});
