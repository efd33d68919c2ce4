import { expect, test } from 'vitest';
import { isLookUp } from './reading-requests.ts';

test.each([
  ['/api/products/search', '{ "word": "pump" }', true],
  ['/api/search/3/delete', '{}', false],
  ['/jsonrpc', '{ "method": "files.list", "params": { "folder": "Invoices" } }', true],
  ['/jsonrpc', '[{ "method": "files.list" }, { "method": "files.move" }]', false],
  ['/jsonrpc', '{ "method": "links.getOrCreate" }', false],
  ['/graphql', '{ "operationName": "GetReplies", "variables": { "id": 9 } }', true],
  ['/shop.Catalogue/ListPumps', '{}', true],
  // These are no names of operations.
  ['/apps/7/get', '{}', false],
  ['/houses/7/list', '{}', false],
  ['/get-started', '{}', false],
  ['/pay', '{ "method": "card" }', false],
])('%s with %s only looks something up: %s', (path, text, isOne) => {
  const uploadData = [{ type: 'rawData' as const, bytes: Buffer.from(text) }];
  expect(isLookUp({ method: 'POST', url: `https://shop.example${path}`, uploadData })).toBe(isOne);
});
