import { Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { z } from 'zod';
import { type LanguageCode, normalizeLanguage } from '#shared/i18n/language.ts';
import { ResendVerificationRequest, SignUpRequest } from '#shared/service-api/accounts.ts';
import { replyEmpty } from '../http/reply.ts';
import { readBody } from '../http/requests.ts';
import type { Mailer } from '../mails/mailer.ts';
import type { ServiceSettings } from '../settings/service-settings.ts';
import type { Tokens } from '../storage/tokens.ts';
import { invalidLinkPage, openAppPage } from './account-pages.ts';
import type { Account, AccountStore } from './account-store.ts';
import { pageTexts } from './page-texts.ts';
import { hashPassword } from './passwords.ts';

interface Needs {
  accounts: AccountStore;
  tokens: Tokens;
  mailer: Mailer;
  settings: ServiceSettings;
  /** Where browsers reach the service. */
  address: string;
}

const VerificationContent = z.object({ account: z.number() });

export function signUpRoutes({ accounts, tokens, mailer, settings, address }: Needs) {
  async function sendVerification({ id, email }: Account, language: LanguageCode): Promise<void> {
    const token = await tokens.issue('verify-address', { account: id }, settings.mailLinkSeconds);
    const query = new URLSearchParams({ language, token });
    mailer.send('verifyAddress', email, language, `${address}/auth/email/verify?${query}`);
  }

  return new Hono()
    .post('/auth/email/send', async (c) => {
      const request = await readBody(c, SignUpRequest);
      const { receiver_email: email, language } = request;
      const account = accounts.create({
        email,
        username: request.username?.trim() || nameOf(email),
        password_hash: await hashPassword(request.password, settings.passwordCost),
        language,
        is_email_verified: 0,
      });
      if (!account) throw new HTTPException(409, { message: 'This address has an account already' });
      await sendVerification(account, language);
      return replyEmpty(c);
    })

    .post('/auth/email/resend', async (c) => {
      const { receiver_email, language } = await readBody(c, ResendVerificationRequest);
      const account = accounts.byEmail(receiver_email);
      if (account && !account.is_email_verified) await sendVerification(account, language);
      return replyEmpty(c);
    })

    .get('/auth/email/verify', async (c) => {
      const language = normalizeLanguage(c.req.query('language'));
      const content = await tokens.read('verify-address', VerificationContent, c.req.query('token'));
      if (!content) return invalidLinkPage(c, language);
      accounts.markVerified(content.account);
      return openAppPage(c, language, pageTexts[language].addressVerified, 'torvan://auth/email/verify');
    });
}

/** What an account is called that came without a name. */
export function nameOf(email: string): string {
  return email.slice(0, email.indexOf('@'));
}
