import { type ActionTarget, actionRisk } from '../../access/risky-actions.ts';
import { blockedError } from '../refusals.ts';
import type { TargetApp } from '../screen-memory.ts';
import type { Action } from './action.ts';

const programs = ['winword.exe', 'excel.exe', 'powerpnt.exe'];
const names = ['Microsoft Word', 'Microsoft Excel', 'Microsoft PowerPoint'];

/** Refuses clicks and keys for what the agent has to do with the tools for Office documents. */
export class OfficeGuard {
  readonly #isEnabled: boolean;
  #failed: { turnId: string; why: string } | undefined;

  constructor(isEnabled: boolean) {
    this.#isEnabled = isEnabled;
  }

  /** A tool for Office documents was refused or has failed. */
  hold(turnId: string, why: string): void {
    this.#failed = { turnId, why };
  }

  requireNoFailure({ call, target }: Action): void {
    if (!this.#isEnabled || this.#failed?.turnId !== call.turnId || !isOfficeApp(target)) return;
    throw blockedError(
      'office_refused',
      `이번 요청에서 열린 Office 문서 도구가 거부·실패했다(${this.#failed.why}). ` +
        '그 일을 Office 앱 화면 조작(클릭·입력·키)으로 대신하지 않는다. ' +
        '답에 무엇이 왜 안 됐는지와 사용자가 직접 할 방법을 알리고 묻는다.',
    );
  }

  /** Saving, printing and closing have tools of their own, which ask the user. */
  requireHarmless({ driver, target }: Action, what: string | { combo: string }): void {
    if (!this.#isEnabled || driver.platform !== 'windows' || !isOfficeApp(target)) return;
    const label = typeof what === 'string' ? what : what.combo;
    const risk: ActionTarget = typeof what === 'string' ? { appId: target.id, label } : what;
    if (actionRisk(risk) === null) return;
    throw blockedError(
      'office_screen_action',
      `열린 Office 문서 창에서 '${label.trim() || '이 행동'}'(저장·인쇄·인쇄 미리보기·닫기·종료 등)는 화면 조작으로 하지 않는다. ` +
        '저장·닫기는 computer_office_save·computer_office_close로 한다(사용자 말 대조를 거친다). ' +
        '인쇄·인쇄 미리보기는 도구로 하지 않으니, 답 첫머리에 하지 못했다고 쓰고 ' +
        '사용자가 직접 하는 방법(Ctrl+P 등)을 알린다.',
    );
  }
}

function isOfficeApp({ path, name }: TargetApp): boolean {
  const file = path.split(/[\\/]/).at(-1) ?? '';
  return programs.includes(file.toLowerCase()) || names.includes(name);
}
