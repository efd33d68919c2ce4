/*
 * Checks what an `APIError` shows of request and answer, and how `fromResponse` turns a body into
 * details.
 */
import { inspect } from 'node:util';
import { expect, test } from 'vitest';
import { errorKeyOf } from '../errors/app-error.ts';
import { APIError } from './api-error.ts';

test('an error contains the request and the answer', () => {
  const error = new APIError(404, 'Not Found', { detail: 'x' }, { url: 'u', method: 'GET' });
  expect(errorKeyOf(error)).toBe('API:HTTP:404');
  expect(error.message).toBe('[404] Not Found');
  expect(String(error)).toBe('APIError GET u -> status=404; message=Not Found');
  // `requestId` is undefined and therefore dropped by `JSON.stringify`.
  const json = {
    name: 'APIError',
    status: 404,
    message: 'Not Found',
    url: 'u',
    method: 'GET',
    details: { detail: 'x' },
  };
  expect(JSON.parse(JSON.stringify(error))).toEqual(json);
  expect(inspect(error)).toContain("details: { detail: 'x' }");
  // Without a request, its empty place leaves two spaces.
  expect(String(new APIError(404, 'Not Found'))).toBe('APIError  -> status=404; message=Not Found');
});

// Text that is not JSON is kept as it is. Two objects are merged and the attached `b: 2` wins, but
// a list can't be merged, so both values get a key of their own.
test.each([
  ['', undefined, undefined],
  ['{"detail":"x"}', undefined, { detail: 'x' }],
  ['Bad Gateway', undefined, 'Bad Gateway'],
  ['{"a":1,"b":1}', { b: 2 }, { a: 1, b: 2 }],
  ['[1]', { b: 2 }, { body: [1], attach: { b: 2 } }],
])('a body %j with %j attached gives %j', async (body, attach, details) => {
  const error = await APIError.fromResponse(new Response(body, { status: 400 }), { attach });
  expect(error).toMatchObject({ details, data: details, meta: { details } });
});
