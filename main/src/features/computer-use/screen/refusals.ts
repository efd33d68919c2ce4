import { ComputerToolError } from '../tool-error.ts';

export function notGrantedError({ name }: { name: string }): ComputerToolError {
  const message = `${name}은(는) 허락받지 않았다. computer_request_apps로 묻는다.`;
  return new ComputerToolError('app_not_granted', message, { app: name });
}

/** The turn keeps its target, so that the agent does not continue in another application by mistake. */
export function targetClosedError({ name }: { name: string }): ComputerToolError {
  const message =
    `${name} 창이 닫혔다(방금 행동의 결과일 수 있다). 다른 앱으로 대상을 바꾸지 않았다. ` +
    '할 일이 끝났으면 다시 열지 않는다. 다시 열면 지난 문서가 복원될 수 있다.';
  return new ComputerToolError('failed', message, { rule: 'target_closed', app: name });
}

export function blockedError(rule: string, message: string): ComputerToolError {
  return new ComputerToolError('blocked', message, { rule });
}
