import { expect, test } from 'vitest';
import { reminderOf } from '../runs/question/reminder.ts';
import { askedJob } from './asked-job.ts';

test.each([
  ['매일 아침 9시에 새 계약이 있는지 알려 줘', '0 9 * * *', '새 계약이 있는지 알려 줘'],
  ['평일 오후 5시 반에 주문을 정리해 줘', '30 17 * * 1-5', '주문을 정리해 줘'],
  ['매주 월요일 10시 5분에 회의록을 요약해 줘', '5 10 * * 1', '회의록을 요약해 줘'],
  ['매월 1일 8시에 재고를 표로 만들어 줘', '0 8 1 * *', '재고를 표로 만들어 줘'],
  ['Every day at 9 am, tell me the rent.', '0 9 * * *', 'tell me the rent'],
  ['Sum up the minutes every Friday at 4:30 pm', '30 16 * * 5', 'Sum up the minutes'],
  ['At 8 every morning, list the new orders', '0 8 * * *', 'list the new orders'],
  [
    'Open lab.example.com daily at 18:30 and read "News"',
    '30 18 * * *',
    'Open lab.example.com and read "News"',
  ],
  ['새 주문을 매일 9시에 알려 줘', '0 9 * * *', '새 주문을 알려 줘'],
  ['매일 밤 12시에 재고를 알려 줘', '0 0 * * *', '재고를 알려 줘'],
  ['Every evening at 6, list the orders', '0 18 * * *', 'list the orders'],
  ['List the orders every month on the 15th at 12am', '0 0 15 * *', 'List the orders'],
  ['매주 월요일과 목요일 오전 10시에 재고 알려 줘', '0 10 * * 1,4', '재고 알려 줘'],
  ['화요일마다 3시에 회의록을 정리해 줘', '0 15 * * 2', '회의록을 정리해 줘'],
  ['매달 25일 정오에 월급 내역 보여 줘', '0 12 25 * *', '월급 내역 보여 줘'],
  ['Send me the stock list on Mondays and Fridays at 8am', '0 8 * * 1,5', 'Send me the stock list'],
  ['Every weekday at noon, check the new invoices', '0 12 * * 1-5', 'check the new invoices'],
  ['Every weekday morning at 9 tell me about new orders', '0 9 * * 1-5', 'tell me about new orders'],
  ['Every Friday afternoon at 4, sum up the minutes', '0 16 * * 5', 'sum up the minutes'],
  ['On the 1st of every month at 9, list the rents', '0 9 1 * *', 'list the rents'],
  ['Write a summary of the minutes every Friday at 4', '0 16 * * 5', 'Write a summary of the minutes'],
  ['매주 월요일 9시에 팀에 보낼 안내 메일 써 줘', '0 9 * * 1', '팀에 보낼 안내 메일 써 줘'],
])('%s: %s', (question, cron, prompt) => {
  expect(askedJob(question)).toMatchObject({ cron, prompt });
});

test.each([
  '매일 몇 시에 출근해?',
  'Is there a meeting every Monday at 9?',
  '평일 9시에',
  '메모장에 매일 9시에 연다고 써 줘',
  'Write "Open every day at 9" in the editor',
  'Write a notice that lunch is served every day at 12',
  'Write a notice that the office is closed every Friday',
  'Draft an invitation to the team meeting every Monday at 10',
  '점심은 매일 12시에 나온다는 공지 써 줘',
  '매일 12시에 점심이 나온다는 안내문 작성해 줘',
  '매주 월요일 10시 회의 안내문 써 줘',
])('%s: now', (question) => {
  expect(askedJob(question)).toBeUndefined();
});

// A Wednesday.
const now = new Date(2026, 2, 4, 10, 0);

test.each([
  ['Remind me tomorrow at 3 pm to call the landlord', [2026, 2, 5, 15, 0], 'call the landlord'],
  ['Remind me to water the plants in two hours', [2026, 2, 4, 12, 0], 'water the plants'],
  ['Remind me on Monday at 9 about the meeting', [2026, 2, 9, 9, 0], 'the meeting'],
  ['remind me on 3 March at 8:30 that the lease ends', [2027, 2, 3, 8, 30], 'the lease ends'],
  ['내일 오후 2시에 회의가 있다고 알려 줘', [2026, 2, 5, 14, 0], '회의가 있다'],
  ['두 시간 뒤에 빨래 널라고 알려 줘', [2026, 2, 4, 12, 0], '빨래 널기'],
  ['30분 뒤에 가스 잠그라고 알려줘', [2026, 2, 4, 10, 30], '가스 잠그기'],
] as const)('%s: once', (question, [year, month, day, hour, minute], reminder) => {
  const job = askedJob(question, now);
  const run_at = new Date(year, month, day, hour, minute).toISOString();
  expect(job).toMatchObject({ cron: null, run_at });
  expect(typeof job === 'object' && reminderOf(job.prompt)).toBe(reminder);
});

test.each([
  '매일 새 주문을 알려 줘',
  '매주 금요일에 회의록을 요약해 줘',
  'Every morning, send me the new orders',
  'Remind me tomorrow to call the landlord',
])('%s: at what time?', (question) => expect(askedJob(question, now)).toBe('needsTime'));

test.each([
  '내일 회의가 몇 시인지 알려 줘',
  'Tell me what happens tomorrow at 9',
  'The rent is due every month on the 5th',
  '매달 5일에 월세를 낸다',
])('%s: nothing for later', (question) => expect(askedJob(question, now)).toBeUndefined());
