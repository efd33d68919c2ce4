import { describe, expect, test } from 'vitest';
import { type DiagnosticInput, normalizeDiagnosticEvent } from './normalize.ts';

const valid = { level: 'info', channel: 'app', module: 'm', event: 'e' };

function normalize(input: DiagnosticInput) {
  return normalizeDiagnosticEvent(input, { defaultProcess: 'renderer', now: () => 5 });
}

test('fills in missing fields', () => {
  expect(normalize(valid).event).toStrictEqual({
    schemaVersion: 1,
    ts: 5,
    level: 'info',
    channel: 'app',
    process: 'renderer',
    module: 'm',
    event: 'e',
    payloadBytes: 0,
    payloadTruncated: false,
  });
});

test.each<[string, DiagnosticInput]>([
  ['unsupported_schema_version', { ...valid, schemaVersion: 2 }],
  ['unsupported_schema_version', { schemaVersion: 2 }],
  ['invalid_level', { ...valid, level: ['info'] }],
  ['invalid_channel', { ...valid, channel: 'other' }],
  ['invalid_process', { ...valid, process: 'worker' }],
  ['module_missing', { ...valid, module: '   ' }],
  ['module_missing', { ...valid, module: undefined }],
  ['event_missing', { ...valid, event: 7 }],
  ['invalid_upload_kind', { ...valid, uploadKind: 'weekly' }],
])('rejects records with %s', (error, input) => {
  expect(normalize(input)).toEqual({ error });
});

test.each(['2025-01-01', Number.NaN, 1e300])('replaces the time %s, which is none', (ts) => {
  expect(normalize({ ...valid, ts }).event?.ts).toBe(5);
});

describe('payload', () => {
  const textOf = (bytes: number) => 'x'.repeat(bytes - 2);

  test('is kept up to its limit in UTF-8 bytes', () => {
    expect(normalize({ ...valid, payload: textOf(8192) }).event).toMatchObject({
      payload: textOf(8192),
      payloadBytes: 8192,
      payloadTruncated: false,
    });
    expect(normalize({ ...valid, payload: textOf(8193) }).event).toMatchObject({
      payload: { originalBytes: 8193, preview: `"${'x'.repeat(2047)}` },
      payloadBytes: 8192,
      payloadTruncated: true,
    });
  });

  test('in Korean counts three bytes per syllable and is cut between characters', () => {
    const { event } = normalize({ ...valid, payload: '가'.repeat(3000) });
    expect(event?.payload).toMatchObject({ originalBytes: 9002, preview: `"${'가'.repeat(2047)}` });
  });

  test("that JSON can't represent is replaced by a description", () => {
    const loop: Record<string, unknown> = {};
    loop.self = loop;
    expect(normalize({ ...valid, payload: loop }).event).toMatchObject({
      payload: { diagnosticPayloadTruncated: true, serializationError: expect.stringContaining('circular') },
      payloadTruncated: true,
    });
  });

  test("is copied, so later changes don't affect it", () => {
    const payload = { count: 1 };
    const { event } = normalize({ ...valid, payload });
    payload.count = 2;
    expect(event?.payload).toEqual({ count: 1 });
  });

  test('that was truncated in a page stays marked as such', () => {
    const { event } = normalize({ ...valid, payload: textOf(9000) });
    expect(normalizeDiagnosticEvent(event ?? {}, { defaultProcess: 'main' }).event).toEqual(event);
  });
});
