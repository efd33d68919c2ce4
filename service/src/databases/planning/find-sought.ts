import type { Sought } from '../request/sought.ts';
import { type Field, nameOf } from '../structure/fields.ts';
import { wordsOf } from '../structure/wording.ts';
import { amountsOf, bestByWords } from './choose-operation.ts';
import type { NamedTable } from './named-table.ts';

/** Usual names of columns for the place and the source of something. */
const names = {
  place:
    '위치 장소 선반 창고 지역 건물 매장 location place shelf warehouse building hall room aisle bin drawer site region city',
  source: '공급처 거래처 supplier vendor manufacturer',
};

/** The column with the requested detail of a row, such as its place. */
export function findSought(named: NamedTable, sought: Sought): Field | undefined {
  const { fields } = named;
  if (sought === 'time') return fields.find(({ column }) => column.kind === 'date');
  if (sought === 'price') return bestByWords(amountsOf(named), '가격 금액 price amount');
  const texts = fields.filter(({ column }) => column.kind === 'text');
  return bestByWords(texts, names[sought], wordsAround);
}

/** For the name column of a referenced table, the table's name counts as well: there, "name" means the supplier. */
function wordsAround({ path, table, column }: Field): string {
  const isName = path.length > 0 && column === nameOf(table);
  return isName ? `${wordsOf(table)} ${wordsOf(column)}` : wordsOf(column);
}
