import type { Integration } from '#shared/service-api/integrations.ts';
import type { Database } from '../storage/database.ts';

type Provider = Integration['provider'];

export class IntegrationStore {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  ofAccount(accountId: number): Integration[] {
    return this.#database.sql.all<Integration>`
      select * from integrations where account_id = ${accountId} order by id`;
  }

  /** In place of an earlier connection, so that whoever waits for this one knows it by its id. */
  connect(accountId: number, provider: Provider, workspaceName: string | null): void {
    const { sql, transaction } = this.#database;
    transaction(() => {
      this.disconnect(accountId, provider, 'mcp_oauth');
      sql.run`
        insert into integrations (account_id, provider, auth_type, status, connected_at, workspace_name)
        values (${accountId}, ${provider}, 'mcp_oauth', 'active', ${new Date().toISOString()}, ${workspaceName})`;
    });
  }

  disconnect(accountId: number, provider: Provider, authType: string): void {
    this.#database.sql.run`
      delete from integrations
      where account_id = ${accountId} and provider = ${provider} and auth_type = ${authType}`;
  }
}
