// @vitest-environment jsdom
import '#renderer/shared/testing/clean-dom.ts';
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test } from 'vitest';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { ValueView } from './value-view.tsx';

const press = (name: string | RegExp) => userEvent.click(screen.getByRole('button', { name }));

test('a response of any form is shown in parts, which open on demand', async () => {
  await openTestPage('en');
  const rows = Array.from({ length: 70 }, (_, i) => ({ part: `F-${i}`, price: i }));
  const note = `It says ${'so much '.repeat(100)}in the end.`;
  let deep: unknown = 'bottom';
  for (let i = 0; i < 100_000; i++) deep = [deep];
  render(<ValueView value={{ sheet: 'Parts', rows, note, deep }} isLarge={false} />);
  expect(screen.getByText('Parts').closest('button')).toBeNull();
  expect(screen.queryByText(/in the end/)).toBeNull();
  await press(/^note/);
  expect(screen.getByText(/in the end/)).toBeTruthy();
  await press(/^rows F-0 · 0 · F-1/);
  expect(screen.getByText('50 / 70 items')).toBeTruthy();
  await press('Load more');
  await press(/^69/);
  expect(screen.getByText('F-69')).toBeTruthy();
});
