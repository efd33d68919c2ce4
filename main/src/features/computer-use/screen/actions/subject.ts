import { fromPerMille } from '../../format/boxes.ts';
import type { ActionSubject, ToolInput } from '../screen-executor.ts';
import type { ScreenMemory } from '../screen-memory.ts';
import { nameOf } from './controls.ts';
import { scrollDirection } from './scroll.ts';
import { isGiven } from './tool-input.ts';

/** Points in the same cell of this size count as the same target. */
const CELL = 50;

const actions: Record<string, string> = {
  computer_click: '클릭',
  computer_type: '입력',
  computer_key: '키 누르기',
  computer_scroll: '스크롤',
};

/** Identifies calls that attempt the same action, so that repeated failures can be counted. */
export function subjectOf(
  memory: ScreenMemory,
  turnId: string,
  toolName: string,
  input: ToolInput,
): ActionSubject {
  const app = memory.targetOf(turnId)?.name ?? '';
  const { what, label } = objectOf(memory, turnId, toolName, input);
  const direction = toolName === 'computer_scroll' ? `|${scrollDirection(input)}` : '';
  const key = `${toolName}|${app}|${what}${direction}`;
  return { key, label, action: actions[toolName] ?? toolName, app };
}

function objectOf(memory: ScreenMemory, turnId: string, toolName: string, { keys, ref, x, y }: ToolInput) {
  if (toolName === 'computer_key') {
    const combo = String(keys ?? '')
      .toLowerCase()
      .replaceAll(/\s/g, '');
    return { what: combo, label: combo };
  }
  const look = memory.lookOf(turnId);
  if (isGiven(ref)) {
    const element = look?.elements.get(Number(ref));
    if (!element) return { what: `ref:${ref}`, label: `[${ref}]` };
    return { what: `${element.role}:${element.title || element.desc}`, label: nameOf(element) };
  }
  if (isGiven(x) && isGiven(y) && Number.isFinite(Number(x)) && Number.isFinite(Number(y))) {
    const [left, top] = look ? fromPerMille(look.frame, Number(x), Number(y)) : [Number(x), Number(y)];
    return {
      what: `cell:${Math.floor(left / CELL)},${Math.floor(top / CELL)}`,
      label: `좌표 (${x},${y})`,
    };
  }
  return { what: 'focus', label: toolName === 'computer_type' ? '포커스한 칸' : '창' };
}
