/*
 * Each test puts a question in English or Korean through the whole path, from reading the request
 * and the structure of the database to finding a query and running it, and compares the result
 * with figures worked out from the rows inserted below. All tests share one database but only read
 * it, since a `DatabaseSession` can't write, so their order doesn't matter. Expected numbers are
 * strings, because the session returns every cell as text or null.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { DatabaseSession } from '../database-session.ts';
import { runQuery } from '../query/run-query.ts';
import { readRequests } from '../request/read-request.ts';
import { readStructure } from '../structure/read-structure.ts';
import { startTestDatabase, type TestDatabase } from '../testing/start-test-database.ts';
import { findQuery, findTables } from './find-query.ts';

let database: TestDatabase;
// Changing a row here changes expected results in several tests. Some rows are there for one
// distinction: two customers are called Mill School, one order lies in March 2025 beside two in
// March 2026, and the invoices have two currencies.
beforeAll(async () => {
  database = await startTestDatabase(`
    create table customers (id integer primary key, name text, region text, phone text);
    insert into customers values
      (1, 'Harbour Café', 'Leeds', '0113 555 0101'), (2, 'Mill School', 'York', '01904 555 0102'),
      (3, '한빛유치원', 'York', null), (4, 'Mill School', 'Hull', null);

    create table products (id integer primary key, name text, price numeric(10, 2));
    insert into products values (1, 'Rye bread', 3.5), (2, 'Wheat bread', 2.25), (3, 'Spelt rolls', 4);

    create table orders (
      id integer primary key, customer_id integer references customers, ordered_on date, status text,
      amount numeric(12, 2)
    );
    comment on table orders is '주문';
    comment on column orders.amount is '금액';
    insert into orders values
      (5001, 1, '2026-01-10', 'delivered', 14.00), (5002, 1, '2026-03-02', 'delivered', 9.50),
      (5003, 2, '2026-03-09', 'returned', 35.00), (5004, 4, '2026-04-01', 'delivered', 1006.25),
      (5005, 3, '2025-03-20', 'delivered', 100.10);

    create table expenses (
      id integer primary key, paid_on date, category text, item text, amount numeric(10, 2)
    );
    insert into expenses values
      (1, '2026-01-05', 'Tools', 'Cordless drill', 189.90), (2, '2026-01-19', 'Paint', 'Wall paint', 74.25),
      (3, '2026-02-03', 'Tools', 'Spirit level', 32.50);

    create table order_lines (
      order_id integer references orders, product_id integer references products, quantity integer,
      primary key (order_id, product_id)
    );
    -- Only the names say that a visit leads to a customer.
    create table visits (visited_on date, customer_id integer);
    insert into visits values ('2026-02-01', 1), ('2026-02-02', 2), ('2026-02-03', 1), ('2026-02-03', null);
    create table "bait""; drop table customers; --" ("name""; --" text, "$1 weight" integer, "c0" text);
    comment on table "bait""; drop table customers; --" is '''; drop table customers; --';
    insert into "bait""; drop table customers; --" values ('''; drop table orders; -- worm', 3, '1'), ('Maggot', 4, '2');
    create table vehicles (plate text, colour text);
    insert into vehicles values ('A 1', 'Dark blue'), ('A 2', 'Dark blue'), ('A 3', 'Dark blue'), ('A 4', 'Dark green'),
      ('A 5', 'White'), ('A 6', 'White'), ('A 7', 'White'), ('A 8', 'White'), ('A 9', 'White'), ('A 10', 'White');
    create table parts (name text primary key, in_stock integer, reorder_at integer);
    comment on table parts is '부품 재고';
    comment on column parts.in_stock is '재고 수량';
    comment on column parts.reorder_at is '재주문 기준';
    insert into parts values ('Tray', 14, 30), ('Valve', 61, 25), ('Fan', 22, 20);
    create table invoices (id integer primary key, amount numeric(12, 2), currency text, due_on date);
    insert into invoices values
      (1, 100, 'GBP', '2026-01-31'), (2, 50000, 'KRW', '2026-02-28'), (3, 20, 'GBP', '2026-02-28');
    insert into order_lines values (5001, 1, 4), (5002, 2, 2), (5002, 3, 1), (5003, 1, 10), (5004, 2, 400), (5005, 3, 25);
  `);
});
afterAll(() => database[Symbol.asyncDispose]());

/**
 * Answers one question in a session of its own, with earlier questions as context. Undefined if no
 * request can be read from it or no query fits; only the first request counts.
 */
async function ask(question: string, ...earlierQuestions: string[]) {
  await using session = await DatabaseSession.open(database.server, database.login, 'shop');
  const structure = await readStructure(session);
  const [request] = readRequests(question, earlierQuestions);
  if (!request) return undefined;
  const query = await findQuery(session, structure, findTables(structure, request).tables, request);
  // Months count from 0, so today is 15 May 2026 for all questions. "Last month" is therefore
  // April, with the single order 5004, and "this year" is 2026.
  return query && (await runQuery(session, query, new Date(2026, 4, 15)));
}

// Each answer is a single value. Rye bread gives 14 because the quantities 4 and 10 are added up,
// not the two lines counted. Dark vehicles give 4 because "Dark blue" (3) and "Dark green" (1)
// both match. Sales in 2026 without returns are 14.00 + 9.50 + 1006.25 = 1029.75, leaving out the
// returned 35.00.
test.each([
  ['How many orders did Harbour Café place?', '2'],
  ['How many orders were returned?', '1'],
  ['What is the total amount of orders in March 2026?', '44.50'],
  // The latest March that there were orders in.
  ['3월 주문 금액 합계는?', '44.50'],
  ['What is the average order amount?', '232.97'],
  ['How many customers ordered in March 2026?', '2'],
  ['How many rye breads did we sell?', '14'],
  ['How many orders are over 30?', '3'],
  ['How much did we spend on tools?', '222.40'],
  ['Harbour Café와 한빛유치원의 주문은 몇 건이야?', '3'],
  ['지난달 주문은 몇 건이야?', '1'],
  ['재고가 30개 미만인 부품은 몇 종류야?', '2'],
  ['How many parts are there with less than 30 in stock?', '2'],
  ['How many visits did Harbour Café get?', '2'],
  ['How many visits did customers in York get?', '1'],
  ['How many vehicles are dark?', '4'],
  ['How many orders were not returned?', '4'],
  ['반품을 제외한 주문은 몇 건이야?', '4'],
  ['avg order value 2026', '266.19'],
  ['주문 몇 개 들어왔어?', '5'],
  ['Valve 재고', '61'],
  ['부품 재고 합계', '97'],
  ['올해 매출에서 반품 빼면', '1029.75'],
  ['How much were the sales in 2026 minus returns?', '1029.75'],
])('%s', async (question, value) => {
  expect(await ask(question)).toMatchObject({ value });
});

// Only the first cell of the first row is compared, which names the row: the phone question gives
// the customer and the status question the key of the order. Wheat bread sells best with 2 + 400 =
// 402 pieces. "Bought the most" goes by the number of orders, where Harbour Café has two in 2026;
// by amount it would be Mill School.
test.each([
  ['Which is the most expensive product?', 'Spelt rolls'],
  ['Top customers by amount', 'Mill School'],
  ['What is the phone number of Harbour Café?', 'Harbour Café'],
  ['What is the status of order 5003?', '5003'],
  ['가장 많이 팔린 제품은?', 'Wheat bread'],
  ['What is our best seller?', 'Wheat bread'],
  ['Who bought the most in 2026?', 'Harbour Café'],
  ['Which customer in York brought in the most money?', '한빛유치원'],
  ['month with the highest order amount', '2026-04'],
])('%s: %s', async (question, first) => {
  expect((await ask(question))?.rows[0]?.[0]).toBe(first);
});

// The limit is a column of the same row, not a number in the question. Only Tray is below its own:
// 14 < 30, while Valve has 61 against 25 and Fan 22 against 20.
test.each(['What do we need to reorder?', '부족한 부품은?'])(
  '%s: what there is no more of than its limit',
  async (question) => {
    // Without the empty object, a question that finds no query would fail with a TypeError instead
    // of a comparison.
    const { rows } = (await ask(question)) ?? {};
    expect(rows).toEqual([['Tray', '14', '30']]);
  },
);

// The table, its columns, its comment and one of its texts contain quotes and statements, and one
// column name looks like a parameter. "Worm" has to select the row of weight 3; without that
// condition the total would be 3 + 4 = 7, as in the second question. The last one shows that the
// orders are all still there.
test('names and texts that try to be SQL are names and texts', async () => {
  expect(await ask('What is the total weight of worm bait?')).toMatchObject({ value: '3' });
  expect(await ask('Total bait weight by name')).toMatchObject({ value: '7', groups: 2 });
  expect(await ask('How many orders are there?')).toMatchObject({ value: '5' });
});

// A follow-up replaces only what it names. "And in April?" keeps Harbour Café, which has no order
// in that month, so 0 is right. "And Mill School?" keeps March 2026 and so finds order 5003 but
// not 5004. The last question is complete in itself: if Harbour Café, which is in Leeds, were
// kept, York would have 0 customers instead of 2.
test.each([
  ['And in April?', '0', ['How many orders did Harbour Café place in March 2026?']],
  ['And Mill School?', '1', ['How many orders did Harbour Café place in March 2026?']],
  ['and 2025?', '1', ['How many orders were there in 2026?']],
  ['그럼 1월은?', '1', ['하버', 'Harbour Café의 3월 주문은 몇 건이야?']],
  ['How many customers are in York?', '2', ['How many orders did Harbour Café place?']],
])('%s goes on from what was asked before', async (question, value, earlier) => {
  expect(await ask(question, ...earlier)).toMatchObject({ value });
});

// The ranking has to use the measure of the earlier question. In 2026 the amounts are 23.50 for
// Leeds, 35.00 for York and 1006.25 for Hull. By number of orders, however, Hull comes last, with
// one against two each for the others.
test.each([
  ['그중 제일 높은 지역은?', '2026년 지역별 주문 금액은?', 'Hull'],
  ['그중에서 가장 낮은 곳은 어디야?', '2026년 지역별 주문 금액은?', 'Leeds'],
  ['이 중에서 가장 높은 곳은?', '지역별 주문 금액 보여줘', 'Hull'],
  ['그 중 제일 적은 지역은?', '지역별 주문은 몇 건이야?', 'Hull'],
  ['Which of those is the lowest?', 'What is the order amount by region in 2026?', 'Leeds'],
])('%s asks about what was told before', async (question, earlier, first) => {
  expect((await ask(question, earlier))?.rows[0]?.[0]).toBe(first);
});

// Customers 2 and 4 share a name. Grouped by that alone, they would merge into one row of 1041.25.
test('groups are told apart by what they are, not by their names', async () => {
  const result = await ask('What is the order amount by customer?');
  expect(result?.rows.map(([name, value]) => `${name} ${value}`)).toEqual([
    'Mill School 1006.25',
    '한빛유치원 100.10',
    'Mill School 35.00',
    'Harbour Café 23.50',
  ]);
});

// Pounds and won have no common sum, so the value is null and each currency gets a row with its
// total and its number of invoices. Once the question names GBP, only one unit remains and 100 +
// 20 can be added up.
test('what is counted in different units is not added up', async () => {
  const mixed = await ask('What is the total amount of all invoices?');
  expect(mixed).toMatchObject({
    value: null,
    rows: [
      ['KRW', '50000.00', '1'],
      ['GBP', '120.00', '2'],
    ],
  });
  expect(await ask('What is the total amount of GBP invoices?')).toMatchObject({
    value: '120.00',
    unit: 'GBP',
  });
});

test('for common texts only the column is searched that has them', async () => {
  // The spy sits on the prototype because `ask` opens its own session. It still runs the real
  // method, so the answer is a real one too.
  const tried = vi.spyOn(DatabaseSession.prototype, 'tryQuery');
  expect(await ask('How many orders were delivered?')).toMatchObject({ value: '4' });
  // Picks the searched columns out of the SQL of all optional queries. Other columns with texts,
  // such as the names of customers, would show up as further entries.
  const searches = tried.mock.calls.flatMap(([sql]) => sql.match(/distinct \S+ as value from \S+/g) ?? []);
  expect(searches).toEqual(['distinct "status"::text as value from "public"."orders")']);
});

// The label is the month itself rather than a date in it, followed by the amount and the number of
// orders. February has no orders and gets no row, and the year keeps out March 2025.
test('a month is told for all its days', async () => {
  for (const question of [
    'Monthly order amount in 2026',
    'Order amount per month in 2026',
    '2026년 월별 주문 금액',
  ])
    expect((await ask(question))?.rows).toEqual([
      ['2026-01', '14.00', '1'],
      ['2026-03', '44.50', '2'],
      ['2026-04', '1006.25', '1'],
    ]);
});

// These questions share words with the tables but ask for something the data or the query can't
// express, such as a comparison, an average per month or a customer who doesn't exist. A figure
// that ignored that part would look like a proper answer.
test.each([
  'How much notice ends the lease?',
  '출장비는 얼마까지 돼?',
  'How many windows does the school have?',
  'How much did we spend on rye bread?',
  'Who is the managing director?',
  // Without the name the result would be of everybody.
  'What is the total amount of orders from Zebra Ltd?',
  '얼룩말상사의 주문 금액 합계는?',
  'Which customers have not ordered in 2026?',
  'How much did orders grow compared to 2025?',
  '2026년 월평균 주문 금액은?',
  'How many reorders?',
])('%s: another question', async (question) => {
  // Undefined is stricter than an empty result: a query that ran and found no rows would fail
  // here.
  expect(await ask(question)).toBeUndefined();
});
