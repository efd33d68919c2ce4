import type { TeamRole } from '#shared/service-api/accounts.ts';
import type { AssignableRole, TeamMember } from '#shared/service-api/teams.ts';
import type { Database } from '../storage/database.ts';

export class TeamStore {
  readonly #sql: Database['sql'];

  constructor({ sql }: Database) {
    this.#sql = sql;
  }

  roleOf(teamId: number, accountId: number): TeamRole | undefined {
    const row = this.#sql.get`
      select role from team_members where team_id = ${teamId} and account_id = ${accountId}`;
    return row?.role as TeamRole | undefined;
  }

  members(teamId: number): TeamMember[] {
    return this.#sql.all<TeamMember>`
      select id, email, username, role from team_members join accounts on id = account_id
      where team_id = ${teamId} order by id`;
  }

  /** False when the account is in a team already. */
  add(teamId: number, accountId: number, role: AssignableRole): boolean {
    const { changes } = this.#sql.run`
      insert into team_members (account_id, team_id, role) values (${accountId}, ${teamId}, ${role})
      on conflict do nothing`;
    return changes === 1;
  }

  changeRole(accountId: number, role: AssignableRole): void {
    this.#sql.run`update team_members set role = ${role} where account_id = ${accountId}`;
  }

  remove(accountId: number): void {
    this.#sql.run`delete from team_members where account_id = ${accountId}`;
  }
}
