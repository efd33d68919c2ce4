/*
 * Turns a query into SQL, runs it and gathers the result. Periods are first resolved to dates,
 * then one statement calculates the total and the overall value, and a second one fetches the
 * first rows or groups. Each statement has its own composer, which collects the bound values and
 * the joins while the parts are written. If the measure has several units, the query runs again,
 * grouped by unit.
 */
import type { Period } from '../../answers/language/periods.ts';
import type { DatabaseSession, Statement } from '../database-session.ts';
import type { Field } from '../structure/fields.ts';
import { Composer } from './compose.ts';
import type { Condition, Grouping, Query, Result } from './query.ts';

/** The most rows that are returned, and the most characters of each text. */
const MAX_ROWS = 200;
const MAX_TEXT = 200;

/** Runs a query. The database itself calculates, so the result covers all rows. */
export async function runQuery(session: DatabaseSession, query: Query, today: Date): Promise<Result> {
  const statements: Statement[] = [];
  const run = (sql: string, values: readonly unknown[]) => {
    statements.push({ sql, values });
    return session.query(sql, values);
  };
  const periods = new Map<Condition, Period>();
  for (const condition of query.conditions) {
    if (condition.kind !== 'period') continue;
    const { period, field } = condition;
    // A period without a year is placed relative to the latest day in the data, or to today if
    // there is none.
    const reference = period.isYearless ? await latestDay(session, query, field) : undefined;
    periods.set(condition, period.at(reference ?? today));
  }

  // Writing a column may add a join to the composer, so all parts are written before its `from` is
  // read.
  const totals = new Composer(query.table);
  const chosen = conditionsOf(query, periods, totals);
  const unit = query.unit && totals.column(query.unit);
  // Rows without a unit are not counted here, so one unit besides empty ones still counts as one.
  const units = unit ? `, max(${unit}::text) as unit, pg_catalog.count(distinct ${unit})::text as units` : '';
  const value = `${calculated(query, totals)}::text as value`;
  const [counted] = await run(
    `select count(*)::text as total, ${value}${units} from ${totals.from}${chosen}`,
    totals.values,
  );
  // With kilograms and litres, for example, each gets its own sum or average as a group. The unit
  // is removed from the inner query, or it would call itself forever.
  if (query.unit && Number(counted?.units) > 1) {
    const grouping = { kind: 'text', field: query.unit, identity: [] } as const;
    const operation = query.operation === 'average' ? 'average' : 'sum';
    const result = await runQuery(session, { ...query, operation, grouping, unit: undefined }, today);
    return { ...result, value: null };
  }
  const total = Number(counted?.total ?? 0);
  // Placeholders are numbered in the order of binding, so the conditions are written again for the
  // second statement instead of sharing the first one's values.
  const composer = new Composer(query.table);
  const where = conditionsOf(query, periods, composer);
  const select = query.grouping
    ? selectGroups(query, query.grouping, where, composer)
    : selectRows(query, where, composer);
  const rows = total > 0 ? await run(select, composer.values) : [];
  // The cells keep the order of the selected columns, c0, c1 and so on. The number of groups is
  // the same in each row, so it is taken from the first and removed from the cells.
  return {
    query,
    periods,
    total,
    value: counted?.value ?? null,
    unit: counted?.unit,
    groups: query.grouping && Number(rows[0]?.groups ?? 0),
    rows: rows.map(({ groups: _, ...cells }) => Object.values(cells)),
    statements,
  };
}

/** The latest day up to now that has rows. */
async function latestDay(
  session: DatabaseSession,
  { table }: Query,
  field: Field,
): Promise<Date | undefined> {
  const composer = new Composer(table);
  const column = composer.column(field);
  // Later dates, such as planned ones, would otherwise move the period into the future.
  const sql = `select max(${column})::date::text as day from ${composer.from} where ${column} <= now()`;
  const [latest] = await session.query<{ day: string | null }>(sql);
  const [year, month, day] = latest?.day?.split('-').map(Number) ?? [];
  // Built from its parts, the date is local midnight. Parsing the text "2026-03-31" would give
  // midnight in UTC, which may be the day before.
  return year && month && day ? new Date(year, month - 1, day) : undefined;
}

function selectRows(
  { fields, operation, measure, date, table }: Query,
  where: string,
  composer: Composer,
): string {
  const cells = fields.map((field, i) => `left(${composer.column(field)}::text, ${MAX_TEXT}) as c${i}`);
  const compared = measure && composer.column({ path: [], table, column: measure });
  const [first] = fields;
  // PostgreSQL puts nulls first in descending order, so without `nulls last` rows without a value
  // would lead the highest.
  const order =
    compared && (operation === 'most' || operation === 'least')
      ? `${compared} ${operation === 'most' ? 'desc' : 'asc'} nulls last`
      : date
        ? `${composer.column(date)} desc nulls last`
        : first && composer.column(first);
  return `select ${cells.join(', ')} from ${composer.from}${where} order by ${order} limit ${MAX_ROWS}`;
}

function selectGroups(query: Query, grouping: Grouping, where: string, composer: Composer): string {
  const column = composer.column(grouping.field);
  // The text is cut before grouping, so texts with the same first 200 characters share a group
  // unless their identity differs.
  const name =
    grouping.kind === 'time'
      ? `to_char(${column}::timestamp, '${formats[grouping.unit]}')`
      : `left(${column}::text, ${MAX_TEXT})`;
  const identity = grouping.kind === 'text' ? grouping.identity.map((field) => composer.column(field)) : [];
  // Groups are compared by their sums: "most" finds the group with the highest sum, not the one
  // with the highest single value. Without a measure, this is the number of rows.
  const value = calculated(
    { ...query, operation: query.operation === 'average' ? 'average' : 'sum' },
    composer,
  );
  const isComparing = query.operation === 'most' || query.operation === 'least';
  // Times stay in chronological order unless the highest or lowest are wanted. The 1 stands for
  // the first selected column, the name, which also decides between equal values.
  const order =
    grouping.kind === 'time' && !isComparing
      ? '1'
      : `${value} ${query.operation === 'least' ? 'asc' : 'desc'} nulls last, 1`;
  // The window count runs after grouping but before the limit, so it gives the number of all
  // groups, even beyond the returned ones.
  return `
    select ${name} as c0, ${value}::text as c1, count(*)::text as c2, count(*) over ()::text as groups
    from ${composer.from}${where} group by ${['1', ...identity].join(', ')} order by ${order} limit ${MAX_ROWS}`;
}

/**
 * The largest unit comes first with fixed digits, so sorting as text is chronological: 2026-09
 * comes before 2026-10.
 */
const formats = { day: 'YYYY-MM-DD', month: 'YYYY-MM', year: 'YYYY' };

/** The SQL expression for the calculation. */
function calculated({ table, operation, measure, distinct }: Query, composer: Composer): string {
  // This takes precedence over the measure. Several columns are compared together as one row.
  if (distinct)
    return `pg_catalog.count(distinct (${distinct.map((field) => composer.column(field)).join(', ')}))`;
  if (!measure) return 'count(*)';
  // Rounding to a number of digits exists for numeric values but not for floating-point ones,
  // hence the cast.
  const column = `${composer.column({ path: [], table, column: measure })}::numeric`;
  return operation === 'average' ? `round(avg(${column}), 2)` : `${functions[operation]}(${column})`;
}

/**
 * Counting a measure skips rows where it is null, unlike `count(*)`.
 */
const functions = { rows: 'count', count: 'count', sum: 'sum', most: 'max', least: 'min' };

function conditionsOf(query: Query, periods: ReadonlyMap<Condition, Period>, composer: Composer): string {
  const all = query.conditions.flatMap((condition) => writeCondition(condition, periods, composer));
  return all.length > 0 ? ` where ${all.join(' and ')}` : '';
}

function writeCondition(
  condition: Condition,
  periods: ReadonlyMap<Condition, Period>,
  composer: Composer,
): string[] {
  const column = composer.column(condition.field);
  switch (condition.kind) {
    case 'values':
      return [
        // Rows without a value are not excluded.
        `(${column}::text = any (${composer.bind(condition.values)}::text[])) is ${condition.isExcluded ? 'not' : ''} true`,
      ];
    // Each word gives its own condition, so a text has to match every word, but just one pattern
    // of each.
    case 'patterns':
      return condition.words.map((word) => `${column}::text ilike any (${composer.bind(word)}::text[])`);
    // An operator cannot be bound as a value, so the sign is written into the SQL itself.
    case 'number':
      return [`${column}::numeric ${condition.sign} ${composer.bind(condition.value)}::numeric`];
    // If either column is null, the comparison is null and the row is left out.
    case 'limit':
      return [`${column}::numeric <= ${composer.column(condition.limit)}::numeric`];
    // The end is exclusive: with an end of 1 April, a time late on 31 March still counts. A
    // missing start or end leaves that side open.
    case 'period': {
      const { from, to } = periods.get(condition) ?? {};
      const first = from ? [`${column} >= ${composer.bind(from)}::date`] : [];
      return to ? [...first, `${column} < ${composer.bind(to)}::date`] : first;
    }
  }
}
