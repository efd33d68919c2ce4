import { actionRisk } from '../../access/risky-actions.ts';
import { HelperError, type Point } from '../../driver/computer-driver.ts';
import { captureApps } from '../capture-apps.ts';
import type { Action } from '../input/action.ts';
import type { ActionContext } from './action-context.ts';

const LOWEST_CONFIDENCE = 0.3;
/** Icons are often taken for single characters and digits. */
const word = /\p{L}{2}/u;
/** How far a button may reach around its text, in heights of the text. */
const MARGIN = 0.75;
const FARTHEST = { across: 8, down: 2 };

export interface DrawnLabel {
  text: string;
  /** False if it only stands near the point, so that it may belong to something else. */
  isThere: boolean;
}

/**
 * The text that is drawn at a point, for applications that don't describe their controls. Otherwise one beside it, first
 * a risky one, because nobody knows where its button ends.
 */
export async function readLabelAt(
  { displays }: Pick<ActionContext, 'displays'>,
  { driver, target }: Action,
  at: Point,
): Promise<DrawnLabel | undefined> {
  const display = displays.nearest(at);
  const { ocr = [] } = await captureApps(driver, display, [target], true).catch((error) => {
    // Without a picture the user is asked about a place without a name.
    if (error instanceof HelperError && error.code !== 'screen_unavailable') return { ocr: [] };
    throw error;
  });
  const { x, y, width, height } = display.bounds;
  const near = ocr
    .filter(({ text, conf }) => conf >= LOWEST_CONFIDENCE && word.test(text))
    .map(({ text, box: [left, top, wide, high] }) => {
      const lineHeight = high * height;
      const across = distance(at[0] - x, left * width, wide * width) / lineHeight;
      const down = distance(at[1] - y, top * height, lineHeight) / lineHeight;
      // Dots may also mean that the text was cut off, not that a dialog follows.
      return { text: text.replace(/[.…\s]+$/, ''), across, down };
    })
    .filter(({ across, down }) => across <= FARTHEST.across && down <= FARTHEST.down)
    .sort((one, other) => one.across + one.down - other.across - other.down);
  const [nearest] = near;
  if (nearest && Math.max(nearest.across, nearest.down) <= MARGIN)
    return { text: nearest.text, isThere: true };
  const beside = near.find(({ text }) => actionRisk({ appId: target.id, label: text }) !== null) ?? nearest;
  return beside && { text: beside.text, isThere: false };
}

/** From a value to a range, or 0 inside of it. */
function distance(value: number, start: number, length: number): number {
  return Math.max(start - value, value - start - length, 0);
}
