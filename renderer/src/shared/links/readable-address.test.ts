import { expect, test } from 'vitest';
import { readableAddress } from './readable-address.ts';

test.each([
  ['https://a.kr/', 'a.kr'],
  ['https://a.kr/%EC%84%9C%EC%9A%B8%20%EC%97%AD?q=%E2%80%AE1#%FF', 'a.kr/서울%20역?q=%E2%80%AE1#%FF'],
  ['https://bank.example@evil.example/?iban=12', 'evil.example/?iban=12'],
  ['mailto:a@a.kr', ''],
])('%s reads %s', (href, address) => {
  expect(readableAddress(href)).toBe(address);
});
