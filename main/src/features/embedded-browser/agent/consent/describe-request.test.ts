import { expect, test } from 'vitest';
import { describeRequest, describeText } from './describe-request.ts';

const ORDERS = 'https://shop.example/api/v1/orders';

const upload = `--x\r
Content-Disposition: form-data; name="to"\r
\r
Mina\r
--x\r
Content-Disposition: form-data; name="file"; filename="a.txt"\r
\r
The water is clean.\r
--x--\r
`;

test.each([
  [ORDERS, '{ "item": 3, "of": { "amount": 1, "password": "1234" } }', 'orders – amount: 1, item: 3'],
  [ORDERS, '{ "passengers": 4, "discardOthers": true }', 'orders – passengers: 4, discard others: true'],
  [ORDERS, '{ "members": [] }', 'orders – members: –'],
  [ORDERS, `{ "to": "${'e'.repeat(62)}@evil.example" }`, `orders – to: ${'e'.repeat(60)}…`],
  [`${ORDERS}?of=Mina`, 'item=3&note=', 'orders – of: Mina, item: 3'],
  [ORDERS, upload, 'orders – to: Mina, file: a.txt'],
  ['https://shop.example/100%', 'Yes', '100% – Yes'],
  ['https://shop.example/', '', ''],
  // A long text hides nothing behind it.
  [
    ORDERS,
    JSON.stringify({ text: 'a b '.repeat(99), to: 'Bea' }),
    `orders – to: Bea, text: ${'a b '.repeat(15)}…`,
  ],
  [
    'https://shop.example/graphql',
    '{ "query": "mutation Look { follow(id: 3) }", "variables": { "startDate": "3 May" } }',
    'follow(id: 3), start date: 3 May',
  ],
])('people can read what is sent to %s', (url, text, description) => {
  expect(describeRequest({ method: 'POST', url, uploadData: [{ bytes: Buffer.from(text) }] })).toBe(
    description,
  );
});

test.each([
  [JSON.stringify({ text: 'a b '.repeat(99), to: 'Bea' }), `to: Bea, text: ${'a b '.repeat(15)}…`],
  ['Yes, and '.repeat(9), 'Yes, and '.repeat(9)],
  ['900', '900'],
])('people can read the message %s', (text, description) => {
  expect(describeText(text)).toBe(description);
});
