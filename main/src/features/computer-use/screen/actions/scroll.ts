import { pause } from '../../../../core/async/pause.ts';
import type { Point } from '../../driver/computer-driver.ts';
import { boxCenter } from '../../format/boxes.ts';
import { ComputerToolError } from '../../tool-error.ts';
import type { Action } from '../input/action.ts';
import type { ToolInput } from '../screen-executor.ts';
import { stepLabel } from '../step-label.ts';
import type { ActionContext } from './action-context.ts';
import { findPlace } from './place.ts';
import { aimAt, isGiven } from './tool-input.ts';

const SETTLE_MS = 250;
const DEFAULT_AMOUNT = 5;
const MAX_AMOUNT = 10;

/** Horizontal and vertical steps of the wheel. Down and right are negative. */
const directions: Record<string, Point> = { up: [0, 1], down: [0, -1], left: [1, 0], right: [-1, 0] };

export async function scroll(context: ActionContext, action: Action, input: ToolInput): Promise<string> {
  const { call, target } = action;
  const at = await scrolledPoint(context, action, input);
  const amount = Math.min(MAX_AMOUNT, Math.max(1, Number(input.amount) || DEFAULT_AMOUNT));
  const direction = scrollDirection(input);
  const [dx, dy] = directions[direction] as Point;

  const place = await findPlace(context, action, at);
  context.session.setStep(stepLabel(context.translate, 'scroll', direction), target.name);
  await context.input.scroll(action, place.at, dy * amount, dx * amount);
  await pause(SETTLE_MS, call.signal);
  return `${direction} 방향으로 ${amount}칸 스크롤했다.`;
}

export function scrollDirection({ direction }: ToolInput): string {
  return typeof direction === 'string' && Object.hasOwn(directions, direction) ? direction : 'down';
}

async function scrolledPoint(
  context: ActionContext,
  { call, driver, target }: Action,
  input: ToolInput,
): Promise<Point> {
  if (isGiven(input.ref) || isGiven(input.x)) return aimAt(context.memory, call.turnId, input).point;
  const window = (await driver.windows()).find(({ pid, layer }) => pid === target.pid && layer === 0);
  if (!window) throw new ComputerToolError('failed', '대상 앱 창이 없다. ref나 좌표를 준다.');
  return boxCenter(window.box);
}
