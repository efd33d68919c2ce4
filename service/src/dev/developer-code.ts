import { createMiddleware } from 'hono/factory';
import { html } from 'hono/html';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import { pageTexts } from '../accounts/page-texts.ts';
import { page } from '../http/page.ts';

/**
 * Lets in whoever can see the terminal in which the service was started. Other users and programs of this machine
 * reach the service, too, and could sign in as anybody.
 */
export function withDeveloperCode(developerCode: string) {
  return createMiddleware(async (c, next) => {
    if (c.req.query('code') === developerCode) return next();
    const language = normalizeLanguage(c.req.query('language'));
    const texts = pageTexts[language];
    const { code, ...query } = c.req.query();
    c.status(403);
    return page(
      c,
      { language, title: texts.developerCode },
      html`<p>${texts.developerCodeHelp}</p>
        <form>
          ${Object.entries(query).map(([name, value]) => html`<input type="hidden" name="${name}" value="${value}" />`)}
          <input name="code" required autofocus autocomplete="off" aria-label="${texts.developerCode}" />
          <button class="primary">${texts.continue}</button>
        </form>`,
    );
  });
}
