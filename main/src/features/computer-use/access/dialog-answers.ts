import { plainLabel } from '#shared/acting/harmless-labels.ts';
import { announcesChange } from './orders.ts';

const goingOn = /^(?:next|forward|다음|앞으로|\d+)$/;
const leaving = /^(?:cancel|취소)$/;

/** Whether a name, harmless elsewhere, only answers what its dialog says. */
export function isAnswer(name: string): boolean {
  const plain = plainLabel(name);
  return goingOn.test(plain) || leaving.test(plain);
}

export interface Dialog {
  readonly texts: readonly string[];
  /** There is nothing to do in it but to answer. */
  readonly isQuestion: boolean;
}

/** Whether that answer may change something: "Next" where a disk is formatted, and "Cancel" where something is cancelled. */
export function isChangingAnswer(name: string, { texts, isQuestion }: Dialog): boolean {
  if (leaving.test(plainLabel(name))) return texts.some((text) => /\bcancel|취소|해지/i.test(text));
  return isQuestion || texts.some(announcesChange);
}
