import { expect, test } from 'vitest';
import { readRichText } from './rich-text.ts';

test('a font whose number never ends takes no longer than other text', () => {
  const timeFor = (sign: string) => {
    const { user } = process.cpuUsage();
    readRichText(Buffer.from(`{\\rtf1{\\f${sign.repeat(100_000)}}}`));
    return process.cpuUsage({ user, system: 0 }).user;
  };
  const usual = Math.max(timeFor(' '), 10_000);
  expect(timeFor('0')).toBeLessThan(20 * usual);
});
