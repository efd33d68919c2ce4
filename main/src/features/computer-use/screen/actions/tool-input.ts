import type { Point } from '../../driver/computer-driver.ts';
import { boxCenter, boxContains, clampPerMille, fromPerMille, toPerMille } from '../../format/boxes.ts';
import { ComputerToolError } from '../../tool-error.ts';
import type { ToolInput } from '../screen-executor.ts';
import type { ScreenMemory, SeenElement } from '../screen-memory.ts';
import { nameOf } from './controls.ts';

export interface Aim {
  element?: SeenElement;
  point: Point;
  /** The target's description in the result of the call. */
  name: string;
}

export function isGiven(value: unknown): boolean {
  return value !== undefined && value !== null && value !== '';
}

/** Finds the target by its element number or coordinates, which refer to what the turn has last seen. */
export function aimAt(memory: ScreenMemory, turnId: string, input: ToolInput): Aim {
  const element = isGiven(input.ref) ? seenElement(memory, turnId, input.ref) : undefined;
  const hasPoint = isGiven(input.x) && isGiven(input.y);
  const point = hasPoint ? pointOnScreen(memory, turnId, input.x, input.y) : undefined;
  if (element) {
    if (point && !boxContains(element.box, point.at)) {
      throw new ComputerToolError('invalid_input', `[${input.ref}]와 좌표가 서로 다른 곳이다. 하나만 준다.`);
    }
    const isNamed = Boolean(element.title || element.desc);
    const name = isNamed ? `"${nameOf(element)}"` : `${nameOf(element)} 요소`;
    return { element, point: boxCenter(element.box), name };
  }
  if (!point) throw new ComputerToolError('invalid_input', '대상을 [번호](ref) 또는 좌표(x·y)로 준다.');
  return { point: point.at, name: `좌표 (${point.perMille})` };
}

function seenElement(memory: ScreenMemory, turnId: string, ref: unknown): SeenElement {
  const elements = memory.lookOf(turnId)?.elements;
  if (!elements?.size) {
    throw new ComputerToolError('stale_ref', '요소 번호를 쓰려면 먼저 computer_ax_tree로 요소 목록을 본다.');
  }
  const element = elements.get(Number(ref));
  if (element) return element;
  throw new ComputerToolError(
    'stale_ref',
    `요소 [${ref}]가 최신 요소 목록에 없다. 화면이 바뀌었을 수 있으니 computer_ax_tree로 다시 본다.`,
  );
}

/** Converts coordinates in thousandths of the display that the turn has last seen. */
function pointOnScreen(memory: ScreenMemory, turnId: string, x: unknown, y: unknown) {
  const look = memory.lookOf(turnId);
  if (!look) {
    throw new ComputerToolError('invalid_input', '좌표를 쓰려면 먼저 computer_screenshot으로 화면을 본다.');
  }
  if (!Number.isFinite(Number(x)) || !Number.isFinite(Number(y))) {
    throw new ComputerToolError('invalid_input', '좌표는 0~1000 숫자다.');
  }
  const at = fromPerMille(look.frame, clampPerMille(Number(x)), clampPerMille(Number(y)));
  return { at, perMille: toPerMille(look.frame, ...at) };
}
