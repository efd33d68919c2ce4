/*
 * Reads the tables, columns and keys that an account may see from PostgreSQL's catalogs and turns
 * them into a map by table id. One query delivers a JSON text for each table, which is validated,
 * split into primary key and references, and given simple column kinds. At the end inferReferences
 * adds the references that are only visible from the names, which it can do only once all tables
 * are known.
 */
import { z } from 'zod';
import type { DatabaseSession } from '../database-session.ts';
import { inferReferences } from './infer-references.ts';
import type { ColumnKind, Reference, Structure } from './structure.ts';

/** In larger databases only the largest tables are used. */
const MAX_TABLES = 2000;
/**
 * Compared with the column's number, which dropped columns use up too, so a table with dropped
 * columns may show fewer than 100.
 */
const MAX_COLUMNS = 100;
/**
 * In characters, for the comments of tables and columns alike.
 */
const MAX_COMMENT = 200;

/** Validated before it is stored, since invalid data would break all later questions. */
const TableFound = z.object({
  id: z.number(),
  schema: z.string(),
  name: z.string(),
  comment: z.string().nullable(),
  columns: z
    .array(
      z.object({
        name: z.string(),
        type: z.string(),
        category: z.string(),
        comment: z.string().nullable(),
      }),
    )
    .nullable(),
  keys: z
    .array(
      z.object({
        kind: z.enum(['p', 'f']),
        columns: z.array(z.string()),
        table: z.number(),
        foreignColumns: z.array(z.string()).nullable(),
      }),
    )
    .nullable(),
});

/** Reads which tables and views the account may read. Parts of a table and what belongs to extensions are left out. */
export async function readStructure(session: DatabaseSession): Promise<Structure> {
  // All names are qualified, since a database may define functions of the same names.
  await session.query("select set_config('search_path', 'pg_catalog', true)");
  // The ids are cast to int8 because to_json writes an oid as a string, which the validation would
  // refuse. Key columns are listed in the order of the key, so that columns[i] refers to
  // foreignColumns[i]. Keys are not filtered by privileges and may name columns that are absent
  // from the table's list. The aggregates give null where nothing is found, hence the nullable
  // fields. The escaped underscore excludes "pg_toast" but keeps a schema called "pgdata". The
  // search path set before is local to the transaction, so both queries have to run in the same
  // one.
  const rows = await session.query<{ found: string }>(
    `select to_json(found)::text as found from (
    select c.oid::int8 as id, n.nspname as schema, c.relname as name, left(obj_description(c.oid, 'pg_class'), ${MAX_COMMENT}) as comment,
      (select json_agg(json_build_object(
          'name', a.attname,
          'type', format_type(a.atttypid, a.atttypmod),
          'category', case when t.typname in ('bytea', 'json', 'jsonb', 'xml') then '' else t.typcategory end,
          'comment', left(col_description(c.oid, a.attnum), ${MAX_COMMENT})
        ) order by a.attnum)
        from pg_attribute a join pg_type t on t.oid = a.atttypid
        where a.attrelid = c.oid and a.attnum between 1 and ${MAX_COLUMNS} and not a.attisdropped
          and has_column_privilege(c.oid, a.attnum, 'select')) as columns,
      (select json_agg(json_build_object(
          'kind', k.contype,
          'columns', (select json_agg(a.attname order by place) from unnest(k.conkey) with ordinality as u (number, place)
            join pg_attribute a on a.attrelid = k.conrelid and a.attnum = u.number),
          'table', k.confrelid::int8,
          'foreignColumns', (select json_agg(a.attname order by place)
            from unnest(k.confkey) with ordinality as u (number, place)
            join pg_attribute a on a.attrelid = k.confrelid and a.attnum = u.number)
        ) order by k.conname)
        from pg_constraint k where k.conrelid = c.oid and k.contype in ('p', 'f')) as keys
    from pg_class c join pg_namespace n on n.oid = c.relnamespace
    where c.relkind in ('r', 'p', 'v', 'm', 'f') and not c.relispartition
      and n.nspname <> 'information_schema' and n.nspname not like 'pg\\_%'
      and has_schema_privilege(n.oid, 'usage') and has_any_column_privilege(c.oid, 'select')
      and not exists (select from pg_depend d where d.classid = 'pg_class'::regclass and d.objid = c.oid and d.deptype = 'e')
    order by c.reltuples desc, c.oid limit ${MAX_TABLES}) found`,
  );
  // A single row that doesn't fit the schema makes the whole reading fail; it is not skipped.
  const tables = rows.map(({ found }) => {
    const { columns, keys, ...table } = TableFound.parse(JSON.parse(found));
    // Columns of primary and of foreign keys both count, so that ids are not taken for amounts.
    const keyColumns = new Set(keys?.flatMap((key) => key.columns));
    const references = (keys ?? []).flatMap(({ kind, columns, table, foreignColumns }): Reference[] =>
      kind === 'f' && foreignColumns ? [{ columns, table, foreignColumns }] : [],
    );
    // The category only serves to find the kind and is dropped here.
    const known = (columns ?? []).map(({ category, ...column }) => ({
      ...column,
      kind: kindOf(category, column.type),
      isKey: keyColumns.has(column.name),
    }));
    // Views have no primary key, and neither do some tables; their key stays empty.
    const key = keys?.find(({ kind }) => kind === 'p')?.columns ?? [];
    return { ...table, columns: known, key, references };
  });
  // The map keeps the order of the query, with the largest tables first.
  return new Map(inferReferences(tables).map((table) => [table.id, table]));
}

/** PostgreSQL sorts its types into categories. */
function kindOf(category: string, type: string): ColumnKind {
  if (category === 'N') return 'number';
  // Enums and UUIDs are treated as text, though PostgreSQL puts them into categories of their own
  // or among the user-defined types.
  if (category === 'S' || category === 'E' || type === 'uuid') return 'text';
  // The category also holds times of day: "timestamp with time zone" becomes a date, while "time
  // without time zone" fits neither word and ends as "other".
  if (category === 'D' && /^(date|timestamp)/.test(type)) return 'date';
  return category === 'B' ? 'truth' : 'other';
}
