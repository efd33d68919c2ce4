import { randomBytes } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { html } from 'hono/html';
import { HTTPException } from 'hono/http-exception';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import { ChangePasswordRequest, UserAnswer } from '#shared/service-api/accounts.ts';
import { faultOfNewPassword, TEMPORARY_PASSWORD_EXPIRED } from '#shared/service-api/temporary-password.ts';
import { page } from '../http/page.ts';
import { reply } from '../http/reply.ts';
import { readBody, readField } from '../http/requests.ts';
import type { ServiceSettings } from '../settings/service-settings.ts';
import { type AccountStore, NEW_PASSWORD_LENGTH } from './account-store.ts';
import { pageTexts } from './page-texts.ts';
import { hashPassword, isPassword } from './passwords.ts';
import type { Sessions } from './sessions.ts';
import { setSessionCookies, signedInForNow } from './signed-in.ts';

interface Needs {
  accounts: AccountStore;
  sessions: Sessions;
  settings: ServiceSettings;
}

/** For whoever signed in with a temporary password. */
export function passwordChangeRoutes({ accounts, sessions, settings }: Needs) {
  return new Hono().post('/auth/password/change', signedInForNow(sessions), async (c) => {
    const { accountId } = c.var;
    const { password } = await readBody(c, ChangePasswordRequest);
    const temporary = accounts.temporaryPassword(accountId);
    // Others prove by a mail that the account is theirs.
    if (!temporary) throw new HTTPException(403, { message: 'The password is not a temporary one' });
    if (temporary.isExpired) throw new HTTPException(403, { message: TEMPORARY_PASSWORD_EXPIRED });
    const current = accounts.byId(accountId)?.password_hash ?? '';
    if (faultOfNewPassword(password, NEW_PASSWORD_LENGTH) || (await isPassword(password, current))) {
      throw new HTTPException(422, { message: 'Not a new password' });
    }
    accounts.setPassword(accountId, await hashPassword(password, settings.passwordCost));
    sessions.endAllOf(accountId);
    setSessionCookies(c, await sessions.start(accountId));
    return reply(c, UserAnswer, { user: accounts.user(accountId) });
  });
}

/** Stands in for an administrator who gives people a password to begin with. */
export function temporaryPasswordPage({ accounts, sessions, settings }: Needs) {
  const show = (c: Context, issued?: { email: string; password: string }) => {
    const language = normalizeLanguage(c.req.query('language'));
    const texts = pageTexts[language];
    return page(
      c,
      { language, title: texts.temporaryPassword },
      html`<p>${texts.temporaryPasswordHelp}</p>
        ${issued && html`<article><h2>${issued.email}</h2><p><code>${issued.password}</code></p></article>`}
        <form method="post">
          ${accounts.all().map(({ email }) => html`<button name="email" value="${email}">${email}</button>`)}
        </form>`,
    );
  };
  return new Hono()
    .get('/dev/temporary-password', (c) => show(c))

    .post('/dev/temporary-password', async (c) => {
      const account = accounts.byEmail((await readField(c, 'email')) ?? '');
      if (!account) throw new HTTPException(404, { message: 'No such account' });
      const password = randomBytes(9).toString('base64url');
      const expiresAt = Date.now() + settings.temporaryPasswordSeconds * 1000;
      const hash = await hashPassword(password, settings.passwordCost);
      accounts.setTemporaryPassword(account.id, hash, expiresAt);
      sessions.endAllOf(account.id);
      const issued = { email: account.email, password };
      return c.req.header('Accept')?.includes('text/html') ? show(c, issued) : c.json(issued);
    });
}
