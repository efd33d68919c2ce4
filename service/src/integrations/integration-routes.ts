import { type Context, Hono } from 'hono';
import { html } from 'hono/html';
import { z } from 'zod';
import type { LanguageCode } from '#shared/i18n/language.ts';
import {
  ConnectIntegrationAnswer,
  Integration,
  IntegrationListing,
} from '#shared/service-api/integrations.ts';
import type { Account, AccountStore } from '../accounts/account-store.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { signedIn } from '../accounts/signed-in.ts';
import { page } from '../http/page.ts';
import { reply, replyEmpty } from '../http/reply.ts';
import type { Tokens } from '../storage/tokens.ts';
import type { IntegrationStore } from './integration-store.ts';

const ko = {
  connect: (provider: string) => `${provider} 연결`,
  connectHelp: (provider: string) =>
    `Torvan이 회원님의 ${provider} 자료를 읽도록 허용하시겠습니까? 이 페이지는 로컬 서비스에서 ${provider} 로그인을 대신합니다.`,
  allow: '허용',
  connected: (provider: string) => `${provider}에 연결되었습니다`,
  connectedHelp: '이 창을 닫고 Torvan으로 돌아가세요.',
  expired: '연결 요청이 만료되었습니다',
  expiredHelp: 'Torvan의 설정에서 다시 연결해 주세요.',
  workspaceOf: (name: string) => `${name}의 워크스페이스`,
};

const en: typeof ko = {
  connect: (provider) => `Connect ${provider}`,
  connectHelp: (provider) =>
    `Do you allow Torvan to read your ${provider} content? This page stands in for ${provider}'s sign-in on the local service.`,
  allow: 'Allow',
  connected: (provider) => `${provider} is connected`,
  connectedHelp: 'Close this window and go back to Torvan.',
  expired: 'This request has expired',
  expiredHelp: "Connect again in Torvan's settings.",
  workspaceOf: (name) => `${name}'s workspace`,
};

const integrationTexts: Record<LanguageCode, typeof ko> = { ko, en };

const REQUEST_SECONDS = 15 * 60;
const names = { notion: 'Notion', kelbrin: 'Kelbrin' } as const;
const providers = Object.keys(names) as (keyof typeof names)[];

/** What the address that leads to the browser stands for. */
const Request = z.object({ account: z.number(), provider: Integration.shape.provider });

interface Needs {
  sessions: Sessions;
  accounts: AccountStore;
  integrations: IntegrationStore;
  tokens: Tokens;
  /** Where browsers reach the service. */
  address: string;
}

/** The outside services are out of reach, so a page of this one asks in their place. */
export function integrationRoutes({ sessions, accounts, integrations, tokens, address }: Needs) {
  async function requestIn(c: Context) {
    const request = await tokens.read('integration', Request, c.req.query('request'));
    if (!request) return undefined;
    const account = accounts.byId(request.account) as Account;
    return { account, provider: request.provider, texts: integrationTexts[account.language] };
  }

  function expiredPage(c: Context) {
    const { expired, expiredHelp } = integrationTexts.en;
    c.status(400);
    return page(c, { language: 'en', title: expired }, html`<p>${expiredHelp}</p>`);
  }

  const app = new Hono()
    .get('/integrations', signedIn(sessions), (c) =>
      reply(c, IntegrationListing, { integrations: integrations.ofAccount(c.var.accountId) }),
    )

    .get('/integrations/authorize', async (c) => {
      const request = await requestIn(c);
      if (!request) return expiredPage(c);
      const { account, provider, texts } = request;
      return page(
        c,
        { language: account.language, title: texts.connect(names[provider]) },
        html`<p>${texts.connectHelp(names[provider])}</p>
          <form method="post"><button class="primary">${texts.allow}</button></form>`,
      );
    })

    .post('/integrations/authorize', async (c) => {
      const request = await requestIn(c);
      if (!request) return expiredPage(c);
      const { account, provider, texts } = request;
      integrations.connect(account.id, provider, texts.workspaceOf(account.username));
      return page(
        c,
        { language: account.language, title: texts.connected(names[provider]) },
        html`<p>${texts.connectedHelp}</p>`,
      );
    });

  for (const provider of providers) {
    app
      .get(`/integrations/${provider}/mcp/connect`, signedIn(sessions), async (c) => {
        const request = await tokens.issue(
          'integration',
          { account: c.var.accountId, provider },
          REQUEST_SECONDS,
        );
        return reply(c, ConnectIntegrationAnswer, {
          authorization_url: `${address}/integrations/authorize?request=${request}`,
        });
      })
      .delete(`/integrations/${provider}`, signedIn(sessions), (c) => {
        integrations.disconnect(c.var.accountId, provider, c.req.query('auth_type') ?? 'mcp_oauth');
        return replyEmpty(c);
      });
  }
  return app;
}
