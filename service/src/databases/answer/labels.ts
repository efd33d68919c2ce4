import type { LanguageCode } from '#shared/i18n/language.ts';
import type { Field } from '../structure/fields.ts';
import { nameOf } from '../structure/fields.ts';
import type { Column, Table } from '../structure/structure.ts';

/** Column names that are too general without the name of their table. */
const bare = /^(name|title|id|code|no|number|type|status)$/i;

/** The label for a table or column: its comment, if that is short and in the user's language, or its name. */
export function labelOf(
  { name, comment }: Pick<Table | Column, 'name' | 'comment'>,
  language: LanguageCode,
): string {
  const said = comment?.split(/[,.;:\n]/)[0]?.trim() ?? '';
  const isKorean = /\p{Script=Hangul}/u.test(said);
  const fits = said.length > 0 && said.length <= 20 && isKorean === (language === 'ko');
  return fits ? said : name.replaceAll('_', ' ');
}

/** The label of a column. The name column of a referenced customer is labelled "customer" and not "name". */
export function fieldLabel({ path, table, column }: Field, language: LanguageCode): string {
  const label = labelOf(column, language);
  const step = path.at(-1);
  if (!step || !bare.test(label)) return label;
  const role =
    step.columns[0]?.replace(/_?(id|code|cd|no|key)$/i, '').replaceAll('_', ' ') || labelOf(table, language);
  return column === nameOf(table) ? role : `${role} ${label}`;
}
