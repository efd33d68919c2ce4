import { ComputerToolError } from '../tool-error.ts';
import type { ActionSubject } from './screen-executor.ts';

const LIMIT = 2;

/** Refuses an action after it has failed repeatedly for the same reason. */
export class RepeatedFailures {
  #turnId = '';
  /** For each action of the turn, how often it has failed for each reason. */
  #counts = new Map<string, Map<string, number>>();

  markTurn(turnId: string): void {
    if (turnId === this.#turnId) return;
    this.#turnId = turnId;
    this.#counts = new Map();
  }

  refusalOf({ key, label, action, app }: ActionSubject): ComputerToolError | undefined {
    const reason = [...(this.#counts.get(key) ?? [])].find(([, count]) => count >= LIMIT)?.[0];
    if (reason === undefined) return undefined;
    return new ComputerToolError(
      'blocked',
      `'${label}' ${action}${app && `(${app})`}이 이번 요청에서 같은 이유(${reason})로 3번 실패해 실행하지 않았다. ` +
        '같은 결과를 노리는 다른 단축키·좌표도 되풀이하지 말고, 지금까지 한 일과 막힌 지점, ' +
        '사용자가 직접 할 일을 짧게 답한다.',
      { rule: 'repeated_failure' },
    );
  }

  /** Returns a warning to add to the error message, or an empty text. */
  count({ key }: ActionSubject, { code, extra }: ComputerToolError): string {
    const reason = typeof extra.rule === 'string' ? `${code}/${extra.rule}` : code;
    const counts = this.#counts.get(key) ?? new Map<string, number>();
    const count = (counts.get(reason) ?? 0) + 1;
    this.#counts.set(key, counts.set(reason, count));
    if (count !== LIMIT) return '';
    return (
      ` 같은 조작이 같은 이유로 ${count}번째 실패했다. 한 번 더 같은 이유로 실패하면 앱이 이 조작을 멈춘다. ` +
      '다른 방법을 쓰거나 사용자에게 묻는다.'
    );
  }

  forget({ key }: ActionSubject): void {
    this.#counts.delete(key);
  }
}
