/*
 * Checks how errors are built, converted, wrapped, keyed and printed. The first tests cover
 * `AppError` itself: its key, its conversion from other values, and the merge that happens when
 * context is added. The others check the one-line descriptions, the cut cause chain, and the
 * console logger with its limit per key. The tests share no state except the `inner` error of the
 * `wrap` group, which wrapping must leave as it is.
 */
import { describe, expect, test, vi } from 'vitest';
import { ErrorConsoleLogger } from '../log/error-console-logger.ts';
import { AppError, errorKeyOf } from './app-error.ts';
import { describeError, formatCauseChain } from './describe-error.ts';

// An empty code list joins to an empty key, so the trimmed message is used, and `unknown` comes
// last.
test.each([
  [{}, 'unknown'],
  [{ code: [], message: '  disk full  ' }, 'disk full'],
  [{ code: ['A', ['B', 'C']] }, 'A:B:C'],
  [{ code: ['FileUploader', 'HttpError', 403] }, 'FileUploader:HttpError:403'],
  [{ code: 'Config' }, 'Config'],
])('key of %j is %s', (fields, key) => {
  expect(errorKeyOf(new AppError(fields))).toBe(key);
});

describe('from', () => {
  test('returns an AppError unchanged', () => {
    const error = new AppError({ code: 'X' });
    expect(AppError.from(error)).toBe(error);
  });

  test('keeps message, stack and cause of other errors', () => {
    // The `code` of a foreign error is not carried over: only message, stack and cause are.
    const inner = Object.assign(new Error('open failed', { cause: 'disk' }), { code: 'ENOENT' });
    const error = AppError.from(inner);
    expect(error).toMatchObject({
      message: 'open failed',
      stack: inner.stack,
      cause: 'disk',
      code: undefined,
      meta: {},
    });
  });

  test('uses the text of any other value', () => {
    expect(AppError.from(42).message).toBe('42');
    expect(AppError.from(null).message).toBe('null');
  });
});

describe('wrap', () => {
  const inner = new AppError({
    code: ['Native', 'NotFound'],
    message: 'missing',
    path: 'b',
    basePath: '/x',
    cause: 'c',
  });

  // Code parts of the context come before the inner ones, while `path: 'a'` replaces `'b'` and
  // `basePath` survives.
  test('puts the new context first, and its fields win', () => {
    const error = AppError.wrap({ code: 'Scan', message: 'scan failed', path: 'a' }, inner);
    expect(error).toMatchObject({
      code: ['Scan', 'Native', 'NotFound'],
      message: 'scan failed\nmissing',
      meta: { path: 'a', basePath: '/x' },
      cause: 'c',
      stack: inner.stack,
    });
  });

  // An empty message is filtered out before joining, so no blank first line appears.
  test('an empty context changes nothing', () => {
    expect(AppError.wrap({ code: [], message: '' }, inner)).toMatchObject({
      code: inner.code,
      message: 'missing',
    });
  });
});

test('a system error is described in one line', () => {
  const error = Object.assign(new Error('open failed'), { code: 'ENOENT', errno: -2, syscall: 'open' });
  expect(describeError(error)).toBe('Error open failed (code=ENOENT, errno=-2, syscall=open)');
  expect(describeError({ message: 'm', errno: 3 })).toBe('message=m errno=3');
  expect(describeError({})).toBe('[object Object]');
});

test('a cause chain is cut after three errors', () => {
  const chain = { message: '1', cause: { message: '2', cause: { message: '3', cause: { message: '4' } } } };
  expect(formatCauseChain(chain)).toBe('cause: message=1\ncause.1: message=2\ncause.2: message=3');
});

describe('console logger', () => {
  // Errors and warnings with the key `Same` share one count: 8 errors leave room for 2 warnings.
  // `Other` has its own count, so 9 errors are printed.
  test('prints each kind of error ten times, counting errors and warnings together', () => {
    const print = vi.spyOn(console, 'error').mockImplementation(() => {});
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const logger = new ErrorConsoleLogger();
    for (let i = 0; i < 8; i++) logger.error(new AppError({ code: 'Same' }));
    for (let i = 0; i < 8; i++) logger.warn(new AppError({ code: 'Same' }));
    logger.error(new AppError({ code: 'Other' }));
    expect([print.mock.calls.length, warn.mock.calls.length]).toEqual([9, 2]);
  });

  // A bigint and a cycle would each make plain `JSON.stringify` throw. `again` repeats the same
  // object without being inside it, so it is printed in full and not as circular.
  test("prints context that JSON can't represent", () => {
    const loop: Record<string, unknown> = { size: 10n };
    loop.self = loop;
    const text = new ErrorConsoleLogger().formatForConsole(
      new AppError({ code: ['A', 1], message: 'm', loop, again: loop, stack: '' }),
    );
    expect(text).toBe(
      '[A:1] m {"loop":{"size":"10","self":"[circular]"},"again":{"size":"10","self":"[circular]"}}',
    );
  });
});
