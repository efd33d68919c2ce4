import { comparableName } from '#shared/documents/names.ts';

export type ActionRisk = 'irreversible' | 'routine';
/** A combination in the form of `parseKeyCombo`, or the label of a button. */
export type ActionTarget = { combo: string } | { appId: string; label: string };

const riskyCombos: Record<ActionRisk, readonly string[]> = {
  irreversible: [
    ...['cmd+delete', 'cmd+backspace', 'cmd+shift+delete', 'shift+delete', 'shift+forwarddelete'],
    // These send a message in mail programs.
    ...['cmd+return', 'ctrl+return', 'cmd+shift+d'],
  ],
  routine: [
    'cmd+s',
    'cmd+shift+s',
    'cmd+option+s',
    'cmd+p',
    'cmd+q',
    'cmd+w',
    'cmd+option+w',
    'ctrl+s',
    'ctrl+shift+s',
    'ctrl+p',
    'ctrl+f2',
    'ctrl+shift+f12',
    'alt+f4',
    'ctrl+w',
  ],
};

/**
 * These words count anywhere in a label, because an unnecessary question is better than a missing one. Without them an
 * action is harmless only if it is known to be (see `harmless-actions`).
 */
const riskyWords: Record<ActionRisk, RegExp> = {
  irreversible: anyOf(
    '삭제|delete|지우기|휴지통|trash|버리기|discard|되돌리기|revert',
    // Not "내보내기" ("export").
    '(?<!내)보내기|전송|send|제출|submit|결제|구매|pay|purchase|buy',
    '송금|이체|transfer',
    '로그아웃|log ?out|sign ?out',
    // With any kind of apostrophe.
    '저장 ?안 ?함|don.t save',
  ),
  routine: anyOf('저장|save|다른 이름|덮어쓰기|replace|내보내기|인쇄|print|종료|quit'),
};

/** In these applications "Clear" only clears the display. */
const calculators = ['com.apple.calculator', 'calculatorapp.exe', 'calc.exe', 'win32calc.exe'];

export function actionRisk(target: ActionTarget): ActionRisk | null {
  if ('combo' in target) {
    return firstRisk((risk) => riskyCombos[risk].includes(target.combo));
  }
  const label = comparableName(target.label);
  if (isCalculator(target.appId) && /지우기|clear/i.test(label)) return null;
  return firstRisk((risk) => riskyWords[risk].test(label));
}

export function isCalculator(appId: string): boolean {
  return calculators.includes(appId.toLowerCase());
}

function firstRisk(applies: (risk: ActionRisk) => boolean): ActionRisk | null {
  return (['irreversible', 'routine'] as const).find(applies) ?? null;
}

function anyOf(...words: string[]): RegExp {
  return new RegExp(words.join('|'), 'i');
}
