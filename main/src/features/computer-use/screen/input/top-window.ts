import type { HelperWindow, Point } from '../../driver/computer-driver.ts';
import { readUntil } from '../read-until.ts';
import type { ScreenContext } from '../screen-context.ts';
import type { Action } from './action.ts';

/** The window list is read repeatedly, because it takes a moment until the panel has moved. */
const READS = { times: 10, pauseMs: 50 };

/** The window that a click at the point would hit. Moves Torvan's panel away from there first. */
export async function topWindowAt(
  { overlay }: Pick<ScreenContext, 'overlay'>,
  { call, driver }: Action,
  at: Point,
): Promise<HelperWindow | null> {
  overlay.movePanelAwayFrom(at);
  const found = await readUntil({ ...READS, signal: call.signal }, async () => {
    const window = await driver.windowAt(...at, overlay.glowWindowIds());
    const isPanel = window !== null && window.id === overlay.panelWindowId();
    return isPanel ? undefined : { window };
  });
  return found?.window ?? null;
}
