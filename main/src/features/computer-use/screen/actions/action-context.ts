import type { ScreenContext } from '../screen-context.ts';
import type { Consent } from './consent.ts';
import type { DesktopInput } from './desktop-input.ts';
import type { OfficeGuard } from './office-guard.ts';

/** What all actions share. */
export interface ActionContext extends Omit<ScreenContext, 'driver'> {
  input: DesktopInput;
  consent: Consent;
  office: OfficeGuard;
  /** The texts, by `textId`, in which Return has started a new line. In others it may send what was written. */
  linedTexts: Set<string>;
}
