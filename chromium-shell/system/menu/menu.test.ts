import { expect, test, vi } from 'vitest';
import { app } from '../../application/app.ts';
import { MenuItem } from './menu.ts';

test('the application quits by its menu even when no window has the focus', () => {
  const quit = vi.spyOn(app, 'quit').mockImplementation(() => {});
  new MenuItem({ role: 'quit' }).click();
  expect(quit).toHaveBeenCalledOnce();
});
