import { Hono } from 'hono';
import { getCookie } from 'hono/cookie';
import { HTTPException } from 'hono/http-exception';
import { LoginRequest, UpdateUserRequest, User, UserAnswer } from '#shared/service-api/accounts.ts';
import { TEMPORARY_PASSWORD_EXPIRED } from '#shared/service-api/temporary-password.ts';
import { reply, replyEmpty } from '../http/reply.ts';
import { readBody } from '../http/requests.ts';
import type { AccountStore } from './account-store.ts';
import { isPassword } from './passwords.ts';
import type { Sessions } from './sessions.ts';
import { deleteSessionCookies, setSessionCookies, signedIn } from './signed-in.ts';

export function signInRoutes(accounts: AccountStore, sessions: Sessions) {
  return new Hono()
    .post('/auth/login', async (c) => {
      const { email, password } = await readBody(c, LoginRequest);
      const account = accounts.byEmail(email);
      if (!account?.password_hash || !(await isPassword(password, account.password_hash))) {
        throw new HTTPException(401, { message: 'Wrong e-mail address or password' });
      }
      if (accounts.temporaryPassword(account.id)?.isExpired) {
        throw new HTTPException(403, { message: TEMPORARY_PASSWORD_EXPIRED });
      }
      setSessionCookies(c, await sessions.start(account.id));
      return reply(c, UserAnswer, { user: accounts.user(account.id) });
    })

    .post('/auth/logout', async (c) => {
      await sessions.end(getCookie(c));
      deleteSessionCookies(c);
      return replyEmpty(c);
    })

    .get('/users/me', async (c) => {
      // Renews both cookies at every call: those that the application has put back by itself are of no use
      // to its pages.
      const renewed = await sessions.renew(getCookie(c, 'refresh_token'));
      if (!renewed) throw new HTTPException(401, { message: 'Not signed in' });
      setSessionCookies(c, renewed.tokens);
      return reply(c, User, accounts.user(renewed.accountId));
    })

    .patch('/users/me', signedIn(sessions), async (c) => {
      const { username } = await readBody(c, UpdateUserRequest);
      accounts.rename(c.var.accountId, username);
      return reply(c, UserAnswer, { user: accounts.user(c.var.accountId) });
    });
}
