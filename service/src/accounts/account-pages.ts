import type { Context } from 'hono';
import { html } from 'hono/html';
import type { LanguageCode } from '#shared/i18n/language.ts';
import { page } from '../http/page.ts';
import { pageTexts } from './page-texts.ts';

/** Ends a visit to the browser: the application takes over with the link. */
export function openAppPage(c: Context, language: LanguageCode, title: string, link: string) {
  const texts = pageTexts[language];
  c.header('Refresh', `0; url=${link}`);
  return page(
    c,
    { language, title },
    html`<p>${texts.returnToTorvan}</p>
      <a class="button primary" href="${link}">${texts.openTorvan}</a>`,
  );
}

export function invalidLinkPage(c: Context, language: LanguageCode) {
  const texts = pageTexts[language];
  c.status(400);
  return page(c, { language, title: texts.linkInvalid }, html`<p>${texts.linkInvalidHelp}</p>`);
}
