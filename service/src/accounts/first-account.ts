import type { ServiceSettings } from '../settings/service-settings.ts';
import type { Database } from '../storage/database.ts';
import type { Account, AccountStore } from './account-store.ts';
import { hashPassword, isPassword } from './passwords.ts';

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
  const known = accounts.byEmail(email);
  if (known) {
    const isUnchanged = known.password_hash !== null && (await isPassword(password, known.password_hash));
    return `${email} with ${isUnchanged ? `password ${password}` : 'the password you chose'}`;
  }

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
