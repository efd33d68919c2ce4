// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, test, vi } from 'vitest';
import { installDismissableLayerListeners } from '../../layers/layer-listeners.ts';
import '../../testing/clean-dom.ts';
import { Menu, type MenuItem } from './menu.tsx';
import { useContextMenu } from './use-context-menu.ts';

const chosen = vi.fn();

const items: MenuItem[] = [
  { type: 'item', key: 'close', label: 'Close', onSelect: () => chosen('close') },
  { type: 'item', key: 'all', label: 'Close All', disabled: true, onSelect: () => chosen('all') },
  { type: 'item', key: 'split', label: 'Split', hidden: true, onSelect: () => chosen('split') },
  { type: 'divider', key: 'end' },
  { type: 'item', key: 'copy', label: 'Copy', onSelect: () => chosen('copy') },
];

function Thing() {
  const { openContextMenu, contextMenu } = useContextMenu();
  return (
    <>
      <button type="button" onContextMenu={openContextMenu}>
        thing
      </button>
      <Menu {...contextMenu} items={items} />
    </>
  );
}

beforeEach(() => {
  const remove = installDismissableLayerListeners();
  return () => remove();
});

test('a secondary click opens it, the keyboard walks past what cannot be chosen', async () => {
  const user = userEvent.setup({ pointerEventsCheck: 0 });
  render(<Thing />);
  fireEvent.contextMenu(screen.getByText('thing'));
  expect(screen.getAllByRole('menuitem').map(({ textContent }) => textContent)).toEqual([
    'Close',
    'Close All',
    'Copy',
  ]);
  await user.keyboard('{ArrowDown}{ArrowDown}{Enter}');
  expect(chosen.mock.calls).toEqual([['copy']]);
  expect(screen.queryByRole('menu')).toBeNull();
});

test('Escape and a press outside close it', async () => {
  const user = userEvent.setup({ pointerEventsCheck: 0 });
  render(<Thing />);
  for (const leave of [() => user.keyboard('{Escape}'), () => user.click(document.body)]) {
    fireEvent.contextMenu(screen.getByText('thing'));
    await leave();
    expect(screen.queryByRole('menu')).toBeNull();
  }
});
