import type { LanguageCode } from '#shared/i18n/language.ts';
import type { Field } from '../structure/fields.ts';
import { nameOf } from '../structure/fields.ts';
import type { Column, Table } from '../structure/structure.ts';

/** Says as little on its own as a column of any table. */
const bare = /^(name|title|id|code|no|number|type|status)$/i;

/** What people read in place of a name: the comment, where it is in their language. */
export function labelOf(
  { name, comment }: Pick<Table | Column, 'name' | 'comment'>,
  language: LanguageCode,
): string {
  const said = comment?.split(/[,.;:\n]/)[0]?.trim() ?? '';
  const isKorean = /\p{Script=Hangul}/u.test(said);
  const fits = said.length > 0 && said.length <= 20 && isKorean === (language === 'ko');
  return fits ? said : name.replaceAll('_', ' ');
}

/** The customer that an order leads to is a "customer", not a "name". */
export function fieldLabel({ path, table, column }: Field, language: LanguageCode): string {
  const label = labelOf(column, language);
  const step = path.at(-1);
  if (!step || !bare.test(label)) return label;
  const role =
    step.columns[0]?.replace(/_?(id|code|cd|no|key)$/i, '').replaceAll('_', ' ') || labelOf(table, language);
  return column === nameOf(table) ? role : `${role} ${label}`;
}
