// @vitest-environment jsdom
import '#renderer/shared/testing/clean-dom.ts';
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, test } from 'vitest';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { Plan } from '#shared/service-api/conversations.ts';
import { AnswerPlan } from './answer-plan.tsx';

beforeEach(() => openTestPage('en'));

const lines = () => screen.queryAllByRole('listitem').map(({ textContent }) => textContent);
const heading = () => screen.getByRole('button').textContent;

test('the steps of an answer are shown as they are done, and on demand once it has ended', async () => {
  const plan: Plan = {
    kind: 'steps',
    items: [
      { title: 'Open the form', status: 'completed' },
      { title: 'Attach the report', status: 'in_progress' },
      { title: 'Send it', status: 'pending' },
    ],
  };
  const { rerender } = render(<AnswerPlan plan={plan} isRunning />);
  expect(heading()).toBe('Plan1/3 · Attach the report');
  expect(lines()).toEqual(['Open the formCompleted', 'Attach the reportIn progress', 'Send itPending']);
  rerender(<AnswerPlan plan={plan} isRunning={false} />);
  expect(lines()).toEqual([]);
  await userEvent.click(screen.getByRole('button'));
  expect(lines()[1]).toBe('Attach the reportPending');
});

test('of several questions it shows which the documents answer', async () => {
  const items: Plan['items'] = [
    { title: 'When does the lease end?', status: 'completed' },
    { title: 'What is the fax number?', status: 'skipped' },
  ];
  render(<AnswerPlan plan={{ kind: 'tasks', items } as Plan} isRunning />);
  expect(heading()).toBe('Tasks 1/2 done');
  expect(lines()[1]).toBe('What is the fax number?Skipped');
});
