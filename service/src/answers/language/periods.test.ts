import { expect, test } from 'vitest';
import { readBarePeriod, readPeriod } from './periods.ts';

/** A Friday. */
const today = new Date(2026, 4, 15);

test.each([
  ['How many orders were there in March 2026?', '2026-03-01', '2026-04-01'],
  ['How many orders were there in March?', '2026-03-01', '2026-04-01'],
  ['How many orders were there in November?', '2025-11-01', '2025-12-01'],
  ['Orders on 2 March 2026', '2026-03-02', '2026-03-03'],
  ['Orders of March 2nd', '2026-03-02', '2026-03-03'],
  ['orders since March 2025', '2025-03-01', undefined],
  ['orders before 2025', undefined, '2025-01-01'],
  ['orders from January to March 2026', '2026-01-01', '2026-04-01'],
  ['sales in Q1 2025', '2025-01-01', '2025-04-01'],
  ['sales in the second half of 2025', '2025-07-01', '2026-01-01'],
  ['sales last month', '2026-04-01', '2026-05-01'],
  ['sales in the last 7 days', '2026-05-09', '2026-05-16'],
  ['sales this year', '2026-01-01', '2027-01-01'],
  ['2026년 3월 매출', '2026-03-01', '2026-04-01'],
  ['작년 12월 매출', '2025-12-01', '2026-01-01'],
  ['3월 2일 주문', '2026-03-02', '2026-03-03'],
  ['3월부터 4월까지 주문', '2026-03-01', '2026-05-01'],
  ['지난주 주문', '2026-05-04', '2026-05-11'],
  ['재작년 매출', '2024-01-01', '2025-01-01'],
  ['지지난달 매출', '2026-03-01', '2026-04-01'],
  ['그저께 주문', '2026-05-13', '2026-05-14'],
  ['sales the month before last', '2026-03-01', '2026-04-01'],
  ['orders the day before yesterday', '2026-05-13', '2026-05-14'],
  ['지난달 매출', '2026-04-01', '2026-05-01'],
  ['올해 매출', '2026-01-01', '2027-01-01'],
  ['2025년 상반기 매출', '2025-01-01', '2025-07-01'],
  ['1분기 매출', '2026-01-01', '2026-04-01'],
  ['최근 3개월 매출', '2026-02-16', '2026-05-16'],
  ['2026-03-02 주문', '2026-03-02', '2026-03-03'],
])('%s', (question, from, to) => {
  const { period, rest } = readPeriod(question);
  expect(period?.at(today)).toEqual({ ...(from && { from }), ...(to && { to }) });
  expect(rest).not.toMatch(/\d/);
});

test.each([
  ['1월 매출', new Date(2026, 0, 2), '2025-01-01'],
  ['1월 매출', new Date(2026, 0, 20), '2026-01-01'],
  ['상반기 매출', new Date(2026, 0, 20), '2025-01-01'],
])('%s on %s begins on %s', (question, day, from) => {
  expect(readPeriod(question).period?.at(day).from).toBe(from);
});

test.each(['May I return order 2026?', 'Who marched first?', '매월 주문', 'GW-200 3개월 무상 수리'])(
  '%s: no time',
  (question) => {
    expect(readPeriod(question)).toEqual({ rest: question });
  },
);

test.each([
  ['total sales 2025', '2025-01-01', '2026-01-01'],
  ['sales 2025 by region', '2025-01-01', '2026-01-01'],
  ['orders dec', '2025-12-01', '2026-01-01'],
  ['status of order 2025', undefined, undefined],
  ['may I see the orders', undefined, undefined],
])('where a time is expected, %s begins on %s', (question, from, to) => {
  expect(readBarePeriod(question).period?.at(today)).toEqual(from && { from, to });
});

test('a long text takes no more time for words that may stand before a date', () => {
  const timeFor = (word: string) => {
    const { user } = process.cpuUsage();
    readPeriod(word.repeat(10_000));
    return process.cpuUsage({ user, system: 0 }).user;
  };
  const usual = Math.max(timeFor('at '), 10_000);
  expect(timeFor('in ')).toBeLessThan(50 * usual);
});
