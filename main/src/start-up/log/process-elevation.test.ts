import { expect, test } from 'vitest';
import { checkProcessElevation } from './process-elevation.ts';

test.each([
  ['"x","Label","S-1-16-12288"\r\n"y","Label","S-1-16-8192"', 'high', true],
  ['S-1-16-16384', 'system', true],
  ['S-1-16-8192', 'medium', false],
  ['', 'unknown', false],
])('groups %j mean %s', (groups, integrityLevel, isElevated) => {
  expect(checkProcessElevation('win32', () => groups)).toMatchObject({ integrityLevel, isElevated });
});

test('an error of the check is part of the report, and other systems run no program', () => {
  const fail = () => {
    throw Object.assign(new Error('spawnSync whoami ETIMEDOUT'), { code: 'ETIMEDOUT' });
  };
  expect(checkProcessElevation('win32', fail)).toMatchObject({
    isElevated: null,
    error: { code: 'ETIMEDOUT' },
  });
  const elsewhere = checkProcessElevation('darwin', fail);
  expect(elsewhere).toMatchObject({ method: 'unsupported_platform', isElevated: null, integrityLevel: null });
  expect(elsewhere).not.toHaveProperty('error');
});
