import { type Context, Hono } from 'hono';
import { createMiddleware } from 'hono/factory';
import { HTTPException } from 'hono/http-exception';
import type { LanguageCode } from '#shared/i18n/language.ts';
import { Language, type TeamRole } from '#shared/service-api/accounts.ts';
import {
  AddTeamMembersAnswer,
  AddTeamMembersRequest,
  ChangeRoleRequest,
  TeamMemberListing,
} from '#shared/service-api/teams.ts';
import type { Account, AccountStore } from '../accounts/account-store.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { type SignedIn, signedIn } from '../accounts/signed-in.ts';
import { reply, replyEmpty } from '../http/reply.ts';
import { idParam, readBody } from '../http/requests.ts';
import type { TeamStore } from './team-store.ts';

const ko = {
  noAccount: '확인된 Torvan 계정이 없는 주소입니다',
  hasTeam: '이미 팀에 속한 계정입니다',
};

const en: typeof ko = {
  noAccount: 'no confirmed Torvan account has this address',
  hasTeam: 'is in a team already',
};

const refusalTexts: Record<LanguageCode, typeof ko> = { ko, en };

type Administrator = { Variables: SignedIn['Variables'] & { role: TeamRole } };

export function teamRoutes(teams: TeamStore, accounts: AccountStore, sessions: Sessions) {
  const administrator = createMiddleware<Administrator>(async (c, next) => {
    const role = teams.roleOf(idParam(c, 'team'), c.var.accountId);
    if (!role) throw new HTTPException(404, { message: 'Not found' });
    if (role === 'member') throw new HTTPException(403, { message: 'Only owners and admins may do this' });
    c.set('role', role);
    await next();
  });

  /** The member that the path names, if the caller may change it: owners manage all, admins members only. */
  function managedMember(c: Context<Administrator>): number {
    const memberId = idParam(c, 'member');
    const role = teams.roleOf(idParam(c, 'team'), memberId);
    if (!role) throw new HTTPException(404, { message: 'Not found' });
    if (role === 'owner' || (role === 'admin' && c.var.role === 'admin')) {
      throw new HTTPException(403, { message: 'You may not manage this member' });
    }
    return memberId;
  }

  return new Hono<Administrator>()
    .use('/admin/teams/:team/*', signedIn(sessions), administrator)

    .get('/admin/teams/:team/members', (c) => {
      const members = teams.members(idParam(c, 'team'));
      return reply(c, TeamMemberListing, { total_count: members.length, members });
    })

    .post('/admin/teams/:team/members', async (c) => {
      const { emails, role } = await readBody(c, AddTeamMembersRequest);
      const account = accounts.byId(c.var.accountId) as Account;
      // The window may be in another language than the account's mails.
      const language = Language.safeParse(c.req.header('Accept-Language')).data ?? account.language;
      const answer: AddTeamMembersAnswer = { added: [], failed: [] };
      for (const email of emails) {
        const account = accounts.byEmail(email);
        if (!account?.is_email_verified)
          answer.failed.push({ email, reason: refusalTexts[language].noAccount });
        else if (teams.add(idParam(c, 'team'), account.id, role)) answer.added.push({ email });
        else answer.failed.push({ email, reason: refusalTexts[language].hasTeam });
      }
      return reply(c, AddTeamMembersAnswer, answer);
    })

    .patch('/admin/teams/:team/members/:member/role', async (c) => {
      const { role } = await readBody(c, ChangeRoleRequest);
      teams.changeRole(managedMember(c), role);
      return replyEmpty(c);
    })

    .delete('/admin/teams/:team/members/:member', (c) => {
      teams.remove(managedMember(c));
      return replyEmpty(c);
    });
}
