import type { MenuItemConstructorOptions } from 'electron';
import { expect, test, vi } from 'vitest';
import { app } from '../application/app.ts';
import { Menu, MenuItem } from './menu.ts';

test('the application quits by its menu even when no window has the focus', () => {
  const quit = vi.spyOn(app, 'quit').mockImplementation(() => {});
  const click = vi.fn();
  new MenuItem({ role: 'quit', click }).click();
  expect(quit).toHaveBeenCalledOnce();
  expect(click).not.toHaveBeenCalled();
});

test.each([
  [{ visible: true }, 'must have at least one of label, role or type'],
  [undefined, 'must have at least one of label, role or type'],
  [{ label: 'a', type: 'button' }, 'Unknown menu item type: button'],
  [{ label: 'a', type: 'submenu' }, 'Invalid submenu'],
])('no menu is built from %o', (item, complaint) => {
  expect(() => Menu.buildFromTemplate([item as MenuItemConstructorOptions])).toThrow(complaint);
});

test('separators stand between items alone', () => {
  const template = ['', '', 'a', '', '', 'b', ''].map(
    (label): MenuItemConstructorOptions => (label ? { label } : { type: 'separator' }),
  );
  expect(Menu.buildFromTemplate(template).items.map(({ label }) => label)).toEqual(['a', '', 'b']);
});

test('a menu tells when it closes', async () => {
  const menu = Menu.buildFromTemplate([{ label: 'a' }]);
  const events: string[] = [];
  for (const name of ['menu-will-show', 'menu-will-close']) menu.on(name, () => events.push(name));
  await new Promise<void>((callback) => menu.popup({ callback }));
  expect(events).toEqual(['menu-will-show', 'menu-will-close']);
});
