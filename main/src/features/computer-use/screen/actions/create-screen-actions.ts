import type { TurnCall } from '../../turn-call.ts';
import { belongsTo } from '../belongs-to.ts';
import { driverOfCall } from '../driver-of-call.ts';
import type { Action } from '../input/action.ts';
import { Consent } from '../input/consent.ts';
import { DesktopInput } from '../input/desktop-input.ts';
import { OfficeGuard } from '../input/office-guard.ts';
import { blockedError } from '../refusals.ts';
import type { ScreenContext } from '../screen-context.ts';
import type { ScreenExecutor, ToolInput } from '../screen-executor.ts';
import type { ActionContext } from './action-context.ts';
import { click } from './click.ts';
import { pressKey } from './press-key.ts';
import { scroll } from './scroll.ts';
import { subjectOf } from './subject.ts';
import { typeText } from './type-text.ts';

type ScreenActions = Pick<
  ScreenExecutor,
  'click' | 'typeText' | 'key' | 'scroll' | 'subject' | 'holdOffice' | 'reset'
>;

/** The part of the executor that sends input. It goes to the application that the turn has last looked at. */
export function createScreenActions(screen: ScreenContext): ScreenActions {
  const context: ActionContext = {
    ...screen,
    input: new DesktopInput(screen),
    consent: new Consent(screen),
    office: new OfficeGuard(screen.officeTools ?? false),
    linedTexts: new Set(),
  };

  const toOperation =
    (act: (context: ActionContext, action: Action, input: ToolInput) => Promise<string>) =>
    async (call: TurnCall, input: ToolInput): Promise<string> => {
      const target = context.memory.targetOf(call.turnId);
      if (!target) throw noTargetError();
      const driver = await driverOfCall(screen.driver, call);
      const action: Action = { call, driver, target };
      const done = await act(context, action, input);
      await noteForeignFront(context, action);
      return done;
    };

  return {
    click: toOperation(click),
    typeText: toOperation(typeText),
    key: toOperation(pressKey),
    scroll: toOperation(scroll),
    subject: (turnId, toolName, input) => subjectOf(context.memory, turnId, toolName, input),
    holdOffice: (turnId, why) => context.office.hold(turnId, why),
    reset: (turnId) => context.consent.forget(turnId),
  };
}

function noTargetError() {
  return blockedError(
    'no_target',
    '어느 앱에 입력할지 정해지지 않았다. 먼저 app을 주어 computer_screenshot이나 computer_ax_tree로 본다.',
  );
}

/** Tells the agent if its action has opened an application that it may not use, but not which one. */
async function noteForeignFront(context: ActionContext, { call, driver, target }: Action): Promise<void> {
  const front = await driver.frontApp();
  const isKnown =
    !front ||
    front.pid === process.pid ||
    belongsTo(target, front, driver.platform) ||
    context.access.isGranted(call.turnId, front);
  if (isKnown) return;
  context.notes.add(
    '허락 밖 앱이 앞으로 나왔다. 그 앱은 보거나 조작할 수 없다. 필요하면 computer_request_apps로 묻는다.',
  );
}
