import { expect, test } from 'vitest';
import { isSecretKey, redactUrlSecrets } from './redact.ts';

test.each([
  ['refreshToken', 'abc', true],
  ['refreshToken', null, false],
  ['tokenCount', 3, false],
  ['hasAccessToken', true, false],
  ['tokenName', 'access_token', false],
  ['Cookie', null, true],
  ['userPassword', undefined, true],
  ['name', 'abc', false],
])('key %s with %s: secret %s', (key, value, secret) => {
  expect(isSecretKey(key, value)).toBe(secret);
});

test('masks only the values of secret query parameters', () => {
  expect(
    redactUrlSecrets('GET https://x/?a=1&ACCESS_TOKEN=s3cret&b=2 and x?token=t&x-amz-signature=9 end'),
  ).toBe(
    'GET https://x/?a=1&ACCESS_TOKEN=[redacted]&b=2 and x?token=[redacted]&x-amz-signature=[redacted] end',
  );
  expect(redactUrlSecrets('/cb?id_token=a#access_token=b&state=c')).toBe(
    '/cb?id_token=[redacted]#access_token=[redacted]&state=c',
  );
  expect(redactUrlSecrets('access_token=abc')).toBe('access_token=abc');
});
