import { plainLabel } from '#shared/acting/harmless-labels.ts';
import { announcesChange } from './orders.ts';

const goingOn = /^(?:next|forward|다음|앞으로|\d+)$/;
const leaving = /^(?:cancel|취소)$/;

/** Whether a name, harmless elsewhere, only answers what its dialog says. */
export function isAnswer(name: string): boolean {
  const plain = plainLabel(name);
  return goingOn.test(plain) || leaving.test(plain);
}

/** Whether that answer changes something: "Next" where a disk is formatted, and "Cancel" where something is cancelled. */
export function isChangingAnswer(name: string, dialogTexts: readonly string[]): boolean {
  const isLeaving = leaving.test(plainLabel(name));
  return dialogTexts.some((text) => (isLeaving ? /\bcancel|취소|해지/i.test(text) : announcesChange(text)));
}
