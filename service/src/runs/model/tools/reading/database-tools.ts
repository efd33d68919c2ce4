import { z } from 'zod';
import type { ConnectedDatabase } from '../../../../databases/connected-database.ts';
import type { Table } from '../../../../databases/structure/structure.ts';
import { callsOf, describeStructure } from '../../../database-events.ts';
import { asMaterial } from '../../prompt/material.ts';
import type { Work } from '../known-work.ts';
import { type Tool, type ToolNeeds, tool } from '../tool.ts';

const MAX_ROWS = 200;
const MAX_CELL = 1000;

/** The model writes its own SQL. It runs where nothing can be written, with little time and few rows. */
export function databaseTools({ needs, turn, signal }: ToolNeeds): Record<string, Tool> {
  const { databases, conversations } = needs;
  const connected = new Map(
    databases
      .connected(conversations.ownerOf(turn.conversationId))
      .map((one) => [`${one.server}/${one.name}`, one]),
  );
  if (connected.size === 0) return {};
  const call = callsOf(needs, turn, signal);

  async function* read(
    name: string,
    label: string,
    work: (database: ConnectedDatabase) => Promise<{ response: unknown; value: string }>,
  ): Work {
    let reason = '';
    const text = yield* call(name, label, () =>
      work(connected.get(label) as ConnectedDatabase).catch((error: Error) => {
        reason = `${error.cause ?? error}`;
        throw error;
      }),
    );
    return asMaterial(label, text ?? reason);
  }

  const database = z.enum([...connected.keys()]);
  return {
    describe_database: tool(
      'Tells the tables of a business database, with their columns.',
      { database },
      ({ database: label }) =>
        read('describe_database', label, async (chosen) => {
          const structure =
            chosen.isOutdated || !chosen.structure ? await chosen.readStructure(signal) : chosen.structure;
          const tables = [...structure.values()].map(inWords);
          return { response: describeStructure(chosen.name, structure), value: tables.join('\n') };
        }),
    ),
    query_database: tool(
      `Reads up to ${MAX_ROWS} rows from a business database. Have it calculate, too.`,
      { database, sql: z.string().describe('One SELECT for PostgreSQL') },
      ({ database: label, sql }) =>
        read('query_database', label, async (chosen) => {
          await using session = await chosen.open(signal);
          const query = sql.trim().replace(/;$/, '');
          const found = await session.query(`select * from (${query}\n) as answer limit ${MAX_ROWS + 1}`);
          const rows = found
            .slice(0, MAX_ROWS)
            .map((row) =>
              Object.fromEntries(
                Object.entries(row).map(([name, cell]) => [name, cell?.slice(0, MAX_CELL) ?? null]),
              ),
            );
          const lines = [Object.keys(rows[0] ?? {}), ...rows.map((row) => Object.values(row))];
          if (found.length > MAX_ROWS) lines.push(['There are more rows.']);
          return {
            response: { database: chosen.name, rows, statements: [{ sql, values: [] }] },
            value: rows.length > 0 ? lines.map((cells) => cells.join(' | ')).join('\n') : 'No rows.',
          };
        }),
    ),
  };
}

function inWords({ schema, name, comment, columns }: Table): string {
  const withComment = (text: string, said: string | null) => (said ? `${text} (${said})` : text);
  const listed = columns.map((column) => withComment(`${column.name} ${column.type}`, column.comment));
  return `${withComment(`${schema}.${name}`, comment)}: ${listed.join(', ')}`;
}
