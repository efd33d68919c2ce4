import type { Rectangle } from 'electron';
import { pause } from '../../../../core/async/pause.ts';
import type { Box, HelperWindow, Point } from '../../driver/computer-driver.ts';
import { boxCenter, intersectBoxes } from '../../format/boxes.ts';
import type { Action } from '../input/action.ts';
import { bringToFront } from '../input/front-app.ts';
import { topWindowAt } from '../input/top-window.ts';
import { blockedError } from '../refusals.ts';
import type { ActionContext } from './action-context.ts';

const SETTLE_MS = 300;
const GAP = 8;

export interface CoveredWindow {
  window: HelperWindow;
  cover: HelperWindow;
  /** All windows on the desktop, front to back. */
  windows: readonly HelperWindow[];
}

/** Raises the window above the one that covers it, or moves it aside. Returns by how much it has moved. */
export async function uncover(
  context: ActionContext,
  action: Action,
  { window, cover, windows }: CoveredWindow,
): Promise<Point> {
  const { call, target } = action;
  const own = windows.filter(({ pid, layer }) => pid === target.pid && layer === 0);
  // -1 for a dialog of another process. It is raised together with the application's first window.
  const index = own.findIndex(({ id }) => id === window.id);

  const isOnTop = async () => {
    await pause(SETTLE_MS, call.signal);
    const top = await topWindowAt(context, action, boxCenter(window.box));
    return top?.pid === window.pid;
  };
  if (cover.layer === 0) {
    await context.input.raise(action, Math.max(0, index));
    let isRaised = await isOnTop();
    if (!isRaised) {
      await bringToFront(context, action);
      isRaised = await isOnTop();
    }
    if (isRaised) {
      context.notes.add('대상 창이 다른 앱 창에 가려져 있어 앞으로 올린 뒤 실행했다.');
      return [0, 0];
    }
  }

  const [left, top] = window.box;
  const { workArea } = context.displays.matching(window.box);
  const spot = index < 0 ? null : findFreeSpot(window.box, cover.box, workArea);
  if (spot && (await context.input.moveWindow(action, index, spot))) {
    await pause(SETTLE_MS, call.signal);
    context.notes.add(
      '대상 창 위에 허락 밖 창(시스템 경고 등)이 있어 대상 창을 겹치지 않는 곳으로 옮긴 뒤 실행했다.',
    );
    return [spot[0] - left, spot[1] - top];
  }
  throw blockedError(
    'occluded',
    '대상 위치를 허락 밖 창(시스템 경고 등)이 덮고 있고 비킬 자리가 없다. ' +
      '같은 행동을 되풀이하지 말고 키보드 단축키를 쓰거나, 사용자에게 그 창을 닫아 달라고 답한다.',
  );
}

/** The top left corner for the window beside the one that covers it, or null if the display is too small. */
function findFreeSpot([x, y, width, height]: Box, cover: Box, workArea: Rectangle): Point | null {
  const [coverX, coverY, coverWidth, coverHeight] = cover;
  const right = workArea.x + workArea.width;
  const bottom = workArea.y + workArea.height;
  const corners: Point[] = [
    [coverX - width - GAP, y],
    [coverX + coverWidth + GAP, y],
    [x, coverY + coverHeight + GAP],
    [x, coverY - height - GAP],
    [workArea.x + GAP, workArea.y + GAP],
    [right - width - GAP, bottom - height - GAP],
  ];
  const free = corners.find(
    ([left, top]) =>
      left >= workArea.x &&
      top >= workArea.y &&
      left + width <= right &&
      top + height <= bottom &&
      !intersectBoxes([left, top, width, height], cover),
  );
  return free ? [Math.round(free[0]), Math.round(free[1])] : null;
}
