import type { Reference, Table } from './structure.ts';

/**
 * Many databases don't say what their columns refer to, but call them so: "customer_id" where the key of the customers is
 * called that, too, or "id". Only what a key names is followed, so that rows never multiply.
 */
export function inferReferences(tables: readonly Table[]): Table[] {
  const keys = new Map<string, Table[]>();
  for (const table of tables) {
    for (const name of namesOfKey(table)) keys.set(name, [...(keys.get(name) ?? []), table]);
  }
  return tables.map((table) => {
    const known = new Set(table.references.flatMap(({ columns }) => columns));
    const inferred = table.columns.flatMap((column): Reference[] => {
      const [to, ...others] = (keys.get(column.name.toLowerCase()) ?? []).filter((one) => one !== table);
      const key = to?.columns.find(({ name }) => name === to.key[0]);
      if (known.has(column.name) || !to || !key || others.length > 0 || key.type !== column.type) return [];
      return [{ columns: [column.name], table: to.id, foreignColumns: [key.name] }];
    });
    const pointing = new Set(inferred.flatMap(({ columns }) => columns));
    const columns = table.columns.map((column) => ({
      ...column,
      isKey: column.isKey || pointing.has(column.name),
    }));
    return { ...table, columns, references: [...table.references, ...inferred] };
  });
}

/** The names that columns of other tables may have if they refer to the table's key. */
function namesOfKey({ name, key }: Table): string[] {
  const [column, ...others] = key;
  // Columns with a common name such as "name" don't refer to each other.
  if (!column || others.length > 0 || !/(id|code|cd|no|key)$/i.test(column)) return [];
  if (!/^(id|code|cd|no|key)$/i.test(column)) return [column.toLowerCase()];
  const one = name
    .toLowerCase()
    .replace(/ies$/, 'y')
    .replace(/(?<=[sx]|ch|sh)es$|(?<!s)s$/, '');
  return [...new Set([one, name.toLowerCase()])].map((own) => `${own}_${column.toLowerCase()}`);
}
