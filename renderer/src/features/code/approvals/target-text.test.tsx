// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { TargetText } from './target-text.tsx';

test('invisible characters of a command are shown, and so are lines after a long gap', async () => {
  await openTestPage('en');
  const { container } = render(<TargetText text={`ls \u202Etac\u200B\n${'\n'.repeat(50)}rm -rf *\n`} />);
  expect(container.querySelector('code')?.textContent).toMatch(/^ls \\u\{202e\}tac\\u\{200b\}\n/);
  fireEvent.click(screen.getByRole('button', { name: /Show all 5\d/ }));
  expect(container.querySelector('code')?.textContent).toMatch(/\nrm -rf \*$/);
});
