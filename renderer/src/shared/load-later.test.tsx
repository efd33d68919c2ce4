// @vitest-environment jsdom
import { act, render, screen } from '@testing-library/react';
import { Suspense } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { ErrorBoundary } from './components/feedback/error-boundary.tsx';
import { loadLater } from './load-later.tsx';
import { openTestPage } from './testing/open-test-page.ts';

beforeEach(() => openTestPage());

const Words = ({ text }: { text: string }) => <p>{text}</p>;

const show = (Part: ReturnType<typeof loadLater<{ text: string }>>) =>
  act(async () =>
    render(
      <ErrorBoundary name="part">
        <Suspense>
          <Part text="here" />
        </Suspense>
      </ErrorBoundary>,
    ),
  );

test('a part that could not be loaded is loaded anew when its user tries again', async () => {
  const load = vi.fn(async () => Words).mockRejectedValueOnce(new Error('the file is gone'));
  await show(loadLater(load));
  const retry = await screen.findByRole('button');
  expect(load).toHaveBeenCalledOnce();
  await act(async () => retry.click());
  await screen.findByText('here');
});

test('a part that was brought before is there at once, also when the first attempt failed', async () => {
  const load = vi.fn(async () => Words).mockRejectedValueOnce(new Error('busy'));
  const Part = loadLater(load);
  await Part.preload();
  await Part.preload();
  render(<Part text="here" />);
  expect(screen.getByText('here')).toBeTruthy();
  expect(load).toHaveBeenCalledTimes(2);
});
