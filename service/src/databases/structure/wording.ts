import type { Column, Table } from './structure.ts';

/** How databases shorten names. */
const short: Record<string, string> = {
  addr: 'address',
  amt: 'amount',
  cat: 'category',
  cd: 'code',
  cnt: 'count',
  cust: 'customer',
  dept: 'department',
  desc: 'description',
  dt: 'date',
  emp: 'employee',
  inv: 'invoice',
  mfr: 'manufacturer',
  mgr: 'manager',
  nm: 'name',
  no: 'number',
  num: 'number',
  ord: 'order',
  prc: 'price',
  prod: 'product',
  qty: 'quantity',
  stat: 'status',
  tel: 'phone',
  yr: 'year',
};

/** The words of a name and what its comment says: "custNm" and "cust_nm" are the customer's name. */
export function wordsOf({ name, comment }: Pick<Table | Column, 'name' | 'comment'>): string {
  const words = name
    .replace(/(?<=[\p{Ll}\d])(?=\p{Lu})/gu, ' ')
    .split(/[\s_\-.]+/)
    .map((word) => short[word.toLowerCase()] ?? word);
  return [...words, comment ?? ''].join(' ').trim();
}
