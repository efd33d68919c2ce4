import type { ServiceSettings } from '../settings/service-settings.ts';
import type { Database } from '../storage/database.ts';
import type { Account, AccountStore } from './account-store.ts';
import { hashPassword } from './passwords.ts';

/**
 * Makes sure that somebody can sign in: an account that owns a team and has no survey waiting.
 * Answers its credentials in words.
 */
export async function ensureFirstAccount(
  database: Database,
  accounts: AccountStore,
  { firstAccount, passwordCost }: ServiceSettings,
): Promise<string> {
  const { email, username, password } = firstAccount;
  // Whether that is so would take as long to find out as everything else that a start does.
  if (accounts.byEmail(email)) return `${email} with password ${password}, unless you chose another`;

  const password_hash = await hashPassword(password, passwordCost);
  database.transaction(() => {
    const account = { email, username, password_hash, language: 'ko', is_email_verified: 1 } as const;
    const { id } = accounts.create(account) as Account;
    const { sql } = database;
    const team = sql.get`insert into teams default values returning id`;
    sql.run`insert into team_members (account_id, team_id, role) values (${id}, ${team?.id as number}, 'owner')`;
    sql.run`
      insert into surveys (account_id, subject, selections, answered_at)
      values (${id}, 'role', '{}', ${new Date().toISOString()})`;
  });
  return `${email} with password ${password}`;
}
