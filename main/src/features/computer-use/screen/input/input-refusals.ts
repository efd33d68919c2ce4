import { HelperError } from '../../driver/computer-driver.ts';
import { ComputerToolError } from '../../tool-error.ts';
import { blockedError } from '../refusals.ts';
import type { Action } from './action.ts';

/** Skips empty sentences. */
export function joinSentences(...sentences: string[]): string {
  return sentences.filter(Boolean).join(' ');
}

/** Empty if the input was not part of a longer text. */
export function typedSoFar({ typed = 0 }: Action): string {
  return typed > 0 ? `앞 ${typed}자까지만 들어갔을 수 있다.` : '';
}

export function notFrontError(action: Action, detail = ''): ComputerToolError {
  const message = joinSentences(
    `맨 앞 앱이 대상 앱 ${action.target.name}이 아니어서 입력하지 않았다.`,
    detail,
    typedSoFar(action),
    '사용자가 창을 바꿨을 수 있으니 app을 주어 화면을 다시 본 뒤 판단한다.',
  );
  return blockedError('not_front', message);
}

export function passwordFieldError(action: Action): ComputerToolError {
  const message = joinSentences(
    '비밀번호 칸에는 입력하지 않는다. computer_request_login으로 사용자에게 넘긴다.',
    typedSoFar(action),
  );
  return blockedError('password_field', message);
}

export function emptyPlaceError(): ComputerToolError {
  return blockedError(
    'outside_app',
    '그 위치에는 허락한 앱 창이 없다(바탕화면 등). 허락한 앱 창 안을 지정한다.',
  );
}

export function foreignPlaceError(): ComputerToolError {
  return blockedError(
    'not_granted_app',
    '그 위치는 허락 밖 앱이다. 그 앱이 필요하면 computer_request_apps로 묻는다.',
  );
}

export function movedElementError(): ComputerToolError {
  const message =
    '지난 관찰 뒤 화면이 바뀌어 그 요소가 더는 그 자리에 없다(스크롤·창 이동 등). ' +
    '엉뚱한 곳을 누르지 않도록 멈췄다. computer_ax_tree로 다시 보고 누른다.';
  return new ComputerToolError('stale_ref', message);
}

/** Converts the helper's error for a vanished element into one for the agent. Others stay the same. */
export function toToolError(error: unknown): unknown {
  const isStale = error instanceof HelperError && error.code === 'stale_element';
  if (!isStale) return error;
  return new ComputerToolError(
    'stale_ref',
    '요소가 사라졌다(창·메뉴가 닫혔을 수 있다). computer_ax_tree로 다시 본다.',
  );
}

export function isNotFront(error: unknown): boolean {
  return error instanceof HelperError && error.code === 'not_front';
}
