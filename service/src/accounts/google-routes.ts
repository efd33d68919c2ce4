import { type Context, Hono } from 'hono';
import { html } from 'hono/html';
import { HTTPException } from 'hono/http-exception';
import { z } from 'zod';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import { GoogleLoginAnswer, SignInState } from '#shared/service-api/accounts.ts';
import { page } from '../http/page.ts';
import { reply } from '../http/reply.ts';
import { readField } from '../http/requests.ts';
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

/** Stands in for Google by taking the developer's word. */
export function googleRoutes({ accounts, sessions, address }: Needs) {
  return new Hono()
    .get('/auth/google/login', (c) => {
      const query = new URLSearchParams({
        language: normalizeLanguage(c.req.query('language')),
        ...stateOf(c),
      });
      return reply(c, GoogleLoginAnswer, { authorization_url: `${address}/auth/google/choose?${query}` });
    })

    .get('/auth/google/choose', (c) => {
      const language = normalizeLanguage(c.req.query('language'));
      const texts = pageTexts[language];
      const refusal = new URLSearchParams({ code: 'access_denied', ...stateOf(c) });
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
          <a href="torvan://auth/google/error?${refusal}">${texts.cancel}</a>`,
      );
    })

    .post('/auth/google/choose', async (c) => {
      const language = normalizeLanguage(c.req.query('language'));
      const email = z.email().safeParse(await readField(c, 'email'));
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
      const query = new URLSearchParams({ ...(await sessions.start(id)), ...stateOf(c) });
      return openAppPage(c, language, pageTexts[language].signedIn, `torvan://auth/google/success?${query}`);
    });
}

/** What the client has sent along to know its own sign-in by; one that sends nothing gets nothing back. */
function stateOf(c: Context): { state?: string } {
  const text = c.req.query('state');
  if (text === undefined) return {};
  const state = SignInState.safeParse(text);
  if (!state.success) throw new HTTPException(422, { message: 'Not a state' });
  return { state: state.data };
}
