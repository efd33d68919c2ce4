import { createHash } from 'node:crypto';
import { Hono } from 'hono';
import { html } from 'hono/html';
import { HTTPException } from 'hono/http-exception';
import { z } from 'zod';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import { Password, ResetPasswordRequest } from '#shared/service-api/accounts.ts';
import { GOOGLE_ONLY_ACCOUNT } from '#shared/service-api/google-only-account.ts';
import { page } from '../http/page.ts';
import { replyEmpty } from '../http/reply.ts';
import { readBody, readField } from '../http/requests.ts';
import type { Mailer } from '../mails/mailer.ts';
import type { ServiceSettings } from '../settings/service-settings.ts';
import type { Tokens } from '../storage/tokens.ts';
import { invalidLinkPage, openAppPage } from './account-pages.ts';
import type { Account, AccountStore } from './account-store.ts';
import { pageTexts } from './page-texts.ts';
import { hashPassword } from './passwords.ts';
import type { Sessions } from './sessions.ts';

interface Needs {
  accounts: AccountStore;
  sessions: Sessions;
  tokens: Tokens;
  mailer: Mailer;
  settings: ServiceSettings;
  /** Where browsers reach the service. */
  address: string;
}

const ResetContent = z.object({ account: z.number(), replaces: z.string() });

export function passwordResetRoutes({ accounts, sessions, tokens, mailer, settings, address }: Needs) {
  /** The account that a reset link is for, as long as the link is good. */
  async function accountOf(token: string | undefined): Promise<Account | undefined> {
    const content = await tokens.read('reset-password', ResetContent, token);
    const account = content && accounts.byId(content.account);
    return account && fingerprint(account) === content.replaces ? account : undefined;
  }

  return new Hono()
    .post('/auth/password/reset-request', async (c) => {
      const { email, language } = await readBody(c, ResetPasswordRequest);
      const account = accounts.byEmail(email);
      if (!account) return replyEmpty(c);
      if (account.password_hash === null) throw new HTTPException(400, { message: GOOGLE_ONLY_ACCOUNT });

      const content = { account: account.id, replaces: fingerprint(account) };
      const token = await tokens.issue('reset-password', content, settings.mailLinkSeconds);
      const query = new URLSearchParams({ language, token });
      mailer.send('resetPassword', account.email, language, `${address}/auth/password/reset?${query}`);
      return replyEmpty(c);
    })

    .get('/auth/password/reset', async (c) => {
      const language = normalizeLanguage(c.req.query('language'));
      if (!(await accountOf(c.req.query('token')))) return invalidLinkPage(c, language);
      const texts = pageTexts[language];
      return page(
        c,
        { language, title: texts.newPassword },
        html`<form method="post">
          <label for="password">${texts.newPasswordHelp}</label>
          <input id="password" name="password" type="password" minlength="8" required autofocus
            autocomplete="new-password" />
          <button class="primary">${texts.savePassword}</button>
        </form>`,
      );
    })

    .post('/auth/password/reset', async (c) => {
      const language = normalizeLanguage(c.req.query('language'));
      const account = await accountOf(c.req.query('token'));
      if (!account) return invalidLinkPage(c, language);
      const password = Password.safeParse(await readField(c, 'password'));
      if (!password.success) throw new HTTPException(422, { message: pageTexts[language].newPasswordHelp });

      accounts.setPassword(account.id, await hashPassword(password.data, settings.passwordCost));
      sessions.endAllOf(account.id);
      return openAppPage(c, language, pageTexts[language].passwordSaved, 'torvan://reset-password');
    });
}

/** Changes with the password, so a link works once. */
function fingerprint({ password_hash }: Account): string {
  return createHash('sha256')
    .update(password_hash ?? '')
    .digest('base64url');
}
