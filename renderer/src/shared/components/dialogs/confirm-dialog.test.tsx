// @vitest-environment jsdom
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import i18next from 'i18next';
import { useState } from 'react';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { installDismissableLayerListeners } from '../../layers/layer-listeners.ts';
import { openTestPage } from '../../testing/open-test-page.ts';
import { ConfirmDialog, type ConfirmDialogProps } from './confirm-dialog.tsx';

beforeAll(async () => {
  await openTestPage();
});

let remove: () => void;
beforeEach(() => {
  remove = installDismissableLayerListeners();
});
afterEach(() => remove());

function Page(props: Partial<ConfirmDialogProps>) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <button type="button" onClick={() => setIsOpen(true)}>
        open
      </button>
      <ConfirmDialog
        open={isOpen}
        onOpenChange={setIsOpen}
        title="Sure?"
        confirmButtonText="Yes"
        cancelButtonText="No"
        {...props}
      />
    </>
  );
}

async function open(props: Partial<ConfirmDialogProps> = {}) {
  const user = userEvent.setup({ pointerEventsCheck: 0 });
  const handlers = { onConfirm: vi.fn(), onCancel: vi.fn() };
  render(<Page {...handlers} {...props} />);
  await user.click(screen.getByRole('button', { name: 'open' }));
  return { user, ...handlers };
}
const isOpen = () => screen.queryByRole('dialog', { name: 'Sure?' }) !== null;

test('every way out but the confirm button cancels', async () => {
  const { user, onCancel, onConfirm } = await open();
  const waysOut = [
    () => user.click(screen.getByRole('button', { name: 'No' })),
    () => user.click(screen.getByRole('button', { name: i18next.t('close') })),
    () => user.keyboard('{Escape}'),
    () => user.click(document.body),
  ];
  for (const [index, leave] of waysOut.entries()) {
    if (!isOpen()) await user.click(screen.getByText('open'));
    await leave();
    expect(isOpen()).toBe(false);
    expect(onCancel).toHaveBeenCalledTimes(index + 1);
    await waitFor(() => expect(document.activeElement).toBe(screen.getByText('open')));
  }
  expect(onConfirm).not.toHaveBeenCalled();
});

test('confirming closes unless the caller wants to close it', async () => {
  const { user, onCancel, onConfirm } = await open();
  await user.click(screen.getByRole('button', { name: 'Yes' }));
  expect([onConfirm.mock.calls.length, onCancel.mock.calls.length, isOpen()]).toEqual([1, 0, false]);
});

test('with work of its own it stays open, and cannot be confirmed twice', async () => {
  const { user, onConfirm } = await open({ keepOpenOnConfirm: true, confirmButtonLoading: true });
  const confirm = screen.getByRole('button', { name: 'Yes' });
  expect(confirm.getAttribute('aria-busy')).toBe('true');
  await user.click(confirm);
  expect([onConfirm.mock.calls.length, isOpen()]).toEqual([0, true]);
});

test('the very next key after the one that closes it is for what opened it', async () => {
  await open();
  fireEvent.keyDown(document.body, { key: 'Escape' });
  await Promise.resolve();
  expect([isOpen(), document.activeElement]).toEqual([false, screen.getByText('open')]);
});
