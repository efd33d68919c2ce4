/*
 * Holds the SQL scripts that fill three sample databases, with larger tables computed from a
 * running number n and nothing random, so an order keeps its customer, products and amount at
 * every start while later days add more. Orders go in with amount 0, because order_lines refers to
 * them, and are then updated to the sum of their lines. For n = 1 this gives order 40001 of
 * customer 9: three of product 4 at 219,000 and four of product 6 at 21,000, so 741,000. The
 * status does depend on today: orders from the last four days, today included, are still on their
 * way.
 */
import { SAMPLE_LOGIN } from './sample-login.ts';

/** The orders of an invented company that sells water purifiers. The latest are always from today. */
const orders = `
  create table customers (
    id integer primary key,
    name text not null,
    trade text not null,
    region text not null,
    phone text,
    customer_since date not null
  );
  comment on table customers is '고객';
  comment on column customers.name is '고객 이름';
  comment on column customers.trade is '업종';
  comment on column customers.region is '지역';
  comment on column customers.phone is '전화번호';
  comment on column customers.customer_since is '거래 시작일';
  insert into customers values
    (1, 'Harbour Café', '카페', '부산', '051-555-0101', '2022-03-14'),
    (2, '한빛유치원', '학교', '서울', '02-555-0102', '2021-09-01'),
    (3, '달빛서점', '가게', '서울', '02-555-0103', '2023-01-09'),
    (4, 'Mill Street School', '학교', '대전', '042-555-0104', '2022-08-22'),
    (5, '푸른솔병원', '병원', '광주', '062-555-0105', '2020-11-30'),
    (6, '느티나무식당', '식당', '대구', '053-555-0106', '2024-02-05'),
    (7, '바다내음펜션', '숙박', '제주', '064-555-0107', '2023-06-19'),
    (8, 'Juniper Dental', '병원', '서울', '02-555-0108', '2024-05-13'),
    (9, '산들바람체육관', '체육관', '강원', '033-555-0109', '2021-04-26'),
    (10, '온누리어린이집', '학교', '부산', '051-555-0110', '2022-12-12'),
    (11, '구름다방', '카페', '제주', null, '2024-10-07'),
    (12, 'Red Door Bakery', '카페', '대전', '042-555-0112', '2025-01-02');

  create table products (
    id integer primary key,
    name text not null unique,
    category text not null,
    price numeric(12, 0) not null
  );
  comment on table products is '제품';
  comment on column products.name is '제품 이름';
  comment on column products.category is '분류';
  comment on column products.price is '판매가(원)';
  insert into products values
    (1, 'GW-100 고래샘 라이트', '정수기', 249000),
    (2, 'GW-200 고래샘', '정수기', 489000),
    (3, 'GW-350 고래샘 얼음', '정수기', 879000),
    (4, 'AP-10 바람고래', '공기청정기', 219000),
    (5, 'MH-30 안개고래', '가습기', 89000),
    (6, 'F-202 활성탄 필터', '소모품', 21000);

  create table orders (
    id integer primary key,
    customer_id integer not null references customers,
    ordered_on date not null,
    status text not null,
    amount numeric(14, 0) not null
  );
  comment on table orders is '주문';
  comment on column orders.id is '주문번호';
  comment on column orders.ordered_on is '주문일';
  comment on column orders.status is '상태';
  comment on column orders.amount is '주문 금액(원), 매출';

  create table order_lines (
    order_id integer not null references orders,
    line integer not null,
    product_id integer not null references products,
    quantity integer not null,
    amount numeric(14, 0) not null,
    primary key (order_id, line)
  );
  comment on table order_lines is '주문 품목';
  comment on column order_lines.quantity is '판매 수량';
  comment on column order_lines.amount is '판매 금액(원)';

  create temp table days as
    select row_number() over (order by day, turn) as n, day::date
    from generate_series(timestamp '2025-01-01', current_date, '1 day') day, generate_series(1, 3) turn
    where extract(isodow from day) < 7 and turn <= 1 + extract(doy from day)::integer * 7 % 3;
  insert into orders
    select 40000 + n, 1 + (n * 31 + n * n % 7) % 12, day,
      case when day > current_date - 4 then '배송 중' when n % 17 = 0 then '반품' else '배송 완료' end, 0
    from days;
  insert into order_lines
    select 40000 + n, line, p.id, quantity, quantity * p.price
    from days, generate_series(1, 2) line, lateral (select 1 + (n * 13 + line * 5) % 4 as quantity) q
    join products p on true
    where line <= 1 + n % 2 and p.id = 1 + (n * 7 + line * 2) % 6;
  update orders set amount = total
    from (select order_id, sum(amount) as total from order_lines group by order_id) lines where order_id = id;
  drop table days;
`;

/** The spare parts of the same company. */
const stock = `
  create table suppliers (id integer primary key, name text not null, country text not null, phone text not null);
  comment on table suppliers is '공급처';
  comment on column suppliers.name is '공급처 이름';
  comment on column suppliers.country is '나라';
  comment on column suppliers.phone is '전화번호';
  insert into suppliers values
    (1, 'Wrenfold Parts', 'United Kingdom', '+44 20 5550 0141'),
    (2, '가람정밀', '대한민국', '031-555-0142'),
    (3, '하늘고무', '대한민국', '055-555-0143');

  create table parts (
    code text primary key,
    name text not null,
    shelf text not null,
    in_stock integer not null,
    reorder_at integer not null,
    supplier_id integer not null references suppliers
  );
  comment on table parts is '부품 재고';
  comment on column parts.code is '부품 번호';
  comment on column parts.name is '부품 이름';
  comment on column parts.shelf is '선반';
  comment on column parts.in_stock is '재고 수량';
  comment on column parts.reorder_at is '재주문 기준';
  insert into parts values
    ('F-200', 'Filter set 필터 세트', 'A1', 412, 150, 1),
    ('F-351', 'Ice model filter 얼음 정수기 필터', 'A2', 38, 40, 1),
    ('B-010', 'Wall bracket 벽걸이 브래킷', 'B1', 97, 50, 2),
    ('T-004', 'Drip tray 물받이', 'B2', 14, 30, 2),
    ('V-020', 'Inlet valve 급수 밸브', 'C1', 61, 25, 2),
    ('S-007', 'Temperature sensor 온도 센서', 'C2', 0, 10, 1),
    ('G-100', 'Rubber gasket 고무 패킹', 'C3', 1850, 500, 3),
    ('K-300', 'Fan 팬', 'D1', 22, 20, 2);

  create table deliveries (
    id integer primary key,
    part_code text not null references parts,
    delivered_on date not null,
    quantity integer not null
  );
  comment on table deliveries is '입고';
  comment on column deliveries.delivered_on is '입고일';
  comment on column deliveries.quantity is '입고 수량';
  insert into deliveries
    select n, (array['F-200', 'F-351', 'B-010', 'T-004', 'V-020', 'S-007', 'G-100', 'K-300'])[1 + n * 5 % 8],
      date '2025-01-06' + n * 7, 10 * (1 + n * 3 % 9)
    from generate_series(1, (current_date - date '2025-01-06') / 7) n;
`;

/** A database whose tables most accounts may not read. */
const payroll = `
  create table salaries (employee text primary key, monthly numeric(12, 0) not null);
  revoke all on salaries from ${SAMPLE_LOGIN.username};
`;

/**
 * SIGN_IN_DATABASE has to be one of these keys, so renaming orders here fails to compile until it
 * is changed too. No script refers to a table of another, so each can fill a database of its own.
 * The one for payroll needs the account to exist already, since PostgreSQL rejects a revoke for an
 * unknown role, and must revoke after creating the table, as default privileges are granted at
 * that moment. In stock, deliveries come weekly: for n = 1 the index is 1 + 5 % 8 = 6, the part
 * S-007, and the quantity 10 * (1 + 3 % 9) = 40.
 */
export const sampleData = { orders, stock, payroll } as const;

/** Where people sign in. */
export const SIGN_IN_DATABASE = 'orders' satisfies keyof typeof sampleData;
