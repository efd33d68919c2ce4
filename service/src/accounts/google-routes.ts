import { Hono } from 'hono';
import { html } from 'hono/html';
import { HTTPException } from 'hono/http-exception';
import { z } from 'zod';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import { GoogleLoginAnswer } from '#shared/service-api/accounts.ts';
import { page } from '../http/page.ts';
import { reply } from '../http/reply.ts';
import { openAppPage } from './account-pages.ts';
import type { Account, AccountStore } from './account-store.ts';
import { pageTexts } from './page-texts.ts';
import type { Sessions } from './sessions.ts';
import { nameOf } from './sign-up-routes.ts';

interface Needs {
  accounts: AccountStore;
  sessions: Sessions;
  /** Where browsers reach the service. */
  address: string;
}

/** Stands in for Google by taking the visitor's word, so it is for development only. */
export function googleRoutes({ accounts, sessions, address }: Needs) {
  return new Hono()
    .get('/auth/google/login', (c) => {
      const language = normalizeLanguage(c.req.query('language'));
      return reply(c, GoogleLoginAnswer, {
        authorization_url: `${address}/auth/google/choose?language=${language}`,
      });
    })

    .get('/auth/google/choose', (c) => {
      const language = normalizeLanguage(c.req.query('language'));
      const texts = pageTexts[language];
      return page(
        c,
        { language, title: texts.chooseAccount },
        html`<p>${texts.chooseAccountHelp}</p>
          <form method="post">
            ${accounts.all().map(({ email }) => html`<button name="email" value="${email}">${email}</button>`)}
          </form>
          <form method="post">
            <input name="email" type="email" required placeholder="${texts.otherAccount}"
              aria-label="${texts.otherAccount}" />
            <button class="primary">${texts.continue}</button>
          </form>
          <a href="torvan://auth/google/error?code=access_denied">${texts.cancel}</a>`,
      );
    })

    .post('/auth/google/choose', async (c) => {
      const language = normalizeLanguage(c.req.query('language'));
      const email = z.email().safeParse((await c.req.parseBody()).email);
      if (!email.success) throw new HTTPException(422, { message: 'Not an e-mail address' });

      // An account that is there already stays as it is.
      accounts.create({
        email: email.data,
        username: nameOf(email.data),
        password_hash: null,
        language,
        is_email_verified: 1,
      });
      const { id } = accounts.byEmail(email.data) as Account;
      accounts.markVerified(id);
      const query = new URLSearchParams({ ...(await sessions.start(id)) });
      return openAppPage(c, language, pageTexts[language].signedIn, `torvan://auth/google/success?${query}`);
    });
}
