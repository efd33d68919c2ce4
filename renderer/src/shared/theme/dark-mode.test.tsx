// @vitest-environment jsdom
import { act, render } from '@testing-library/react';
import { beforeEach, expect, test } from 'vitest';
import { DarkModeOverlay } from './dark-mode.tsx';
import '../testing/clean-dom.ts';

const isDark = () => document.documentElement.classList.contains('dark-mode');
const toggle = () => act(() => void window.dispatchEvent(new Event('toggle-dark-mode')));

beforeEach(() => localStorage.clear());

test('a choice in the menu counts before the page is drawn', () => {
  toggle();
  render(<DarkModeOverlay />);
  expect(isDark()).toBe(true);
});

test('starts light, follows the menu and the other windows, and remembers the choice', () => {
  render(<DarkModeOverlay />);
  expect(isDark()).toBe(false);
  toggle();
  expect([isDark(), localStorage.getItem('dark-mode-enabled')]).toEqual([true, 'true']);
  expect(document.getElementById('dark-mode-overlay')?.className).toBe('active');
  toggle();
  expect([isDark(), localStorage.getItem('dark-mode-enabled')]).toEqual([false, 'false']);

  localStorage.setItem('dark-mode-enabled', 'true');
  act(() => void window.dispatchEvent(new StorageEvent('storage', { key: 'dark-mode-enabled' })));
  expect(isDark()).toBe(true);
});
