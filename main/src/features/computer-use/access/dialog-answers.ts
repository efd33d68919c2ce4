import { plainLabel } from '#shared/acting/harmless-labels.ts';
import { announcesChange } from './orders.ts';

const goingOn = /^(?:next|forward|다음|앞으로|\d+)$/;
const leaving = /^(?:cancel|not now|later|취소|나중에)$/;

export interface Dialog {
  readonly texts: readonly string[];
  /** There is nothing to do in it but to answer. */
  readonly isQuestion: boolean;
  /** The same for one that stands in front of a document. */
  readonly isAlert: boolean;
}

/**
 * Whether a button, harmless elsewhere, may change something by answering what its dialog says: "Next" where a disk is
 * formatted, "Reload" where changes would be lost, and "Cancel" where something is cancelled.
 */
export function isChangingAnswer(name: string, { texts, isQuestion, isAlert }: Dialog): boolean {
  const plain = plainLabel(name);
  if (leaving.test(plain)) return texts.some((text) => /\bcancel|취소|해지/i.test(text));
  const isGoingOn = goingOn.test(plain);
  return (isGoingOn && isQuestion) || ((isGoingOn || isAlert) && texts.some(announcesChange));
}
