// @vitest-environment jsdom
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import '../../testing/clean-dom.ts';
import { PopoverLayer } from './popover-layer.tsx';
import { openPopover, type PopoverState } from './popover-state.ts';

const triggerRect = new DOMRect(100, 100, 50, 20);

function show(options: Partial<PopoverState>) {
  render(<PopoverLayer>page</PopoverLayer>);
  const popover = {
    content: <b>note</b>,
    triggerRect,
    placement: 'top',
    interactive: false,
    ...options,
  } as const;
  act(() => void openPopover(popover));
}
const Broken = () => {
  throw new Error('broken card');
};
const isOpen = () => screen.queryByText('note') !== null;

test('a card stays while its own list scrolls and closes with the page behind it', () => {
  show({ interactive: true });
  fireEvent.scroll(screen.getByText('note'));
  expect(isOpen()).toBe(true);
  fireEvent.scroll(document);
  expect(isOpen()).toBe(false);
});

test('a card closes on a press outside it and its trigger', () => {
  show({ interactive: true });
  fireEvent.pointerDown(screen.getByText('note'));
  fireEvent.pointerDown(document.body, { clientX: 120, clientY: 110 });
  expect(isOpen()).toBe(true);
  fireEvent.pointerDown(document.body, { clientX: 300, clientY: 110 });
  expect(isOpen()).toBe(false);
});

test('a card is left when the focus goes elsewhere in the page, not with the window', () => {
  const onLeave = vi.fn();
  show({ interactive: true, onLeave });
  const card = screen.getByText('note');
  fireEvent.focusOut(card);
  expect(onLeave).not.toHaveBeenCalled();
  fireEvent.focusOut(card, { relatedTarget: document.body });
  expect(onLeave).toHaveBeenCalledTimes(1);
});

test('a note ignores presses; Escape closes it without taking the key from others', () => {
  const onKeyDown = vi.fn();
  document.addEventListener('keydown', onKeyDown);
  show({});
  fireEvent.pointerDown(document.body, { clientX: 300, clientY: 110 });
  expect(isOpen()).toBe(true);
  fireEvent.keyDown(document.body, { key: 'Escape' });
  document.removeEventListener('keydown', onKeyDown);
  expect(isOpen()).toBe(false);
  expect(onKeyDown).toHaveBeenCalledTimes(1);
});

test('closing one popover leaves the one that took its place', () => {
  show({});
  let closeFirst = () => {};
  act(() => {
    closeFirst = openPopover({ content: 'first', triggerRect, placement: 'top', interactive: false });
    openPopover({ content: <b>note</b>, triggerRect, placement: 'top', interactive: false });
  });
  act(() => closeFirst());
  expect(isOpen()).toBe(true);
});

test('a card that fails takes nothing with it, not even the next one', () => {
  show({ content: <Broken /> });
  expect(screen.getByText('page')).toBeDefined();
  act(() => void openPopover({ content: 'note', triggerRect, placement: 'top', interactive: false }));
  expect(isOpen()).toBe(true);
});
