import { areaLog } from '#shared/log/area-log.ts';
import { pause } from '../../../../core/async/pause.ts';
import type { HelperApp } from '../../driver/computer-driver.ts';
import { activate } from '../activate.ts';
import { belongsTo } from '../belongs-to.ts';
import { notGrantedError, targetClosedError } from '../refusals.ts';
import type { ScreenContext } from '../screen-context.ts';
import type { Action } from './action.ts';
import { notFrontError } from './input-refusals.ts';

const log = areaLog('COMPUTER_USE');

type Rules = Pick<ScreenContext, 'access' | 'session'>;

/** While the system switches between windows, no application is in front for a moment. */
const NO_FRONT_MS = 150;

/**
 * Returns the process in front if it belongs to the target application. Fails if the user has switched to another
 * one. If Torvan is in front, because its panel has taken the focus, the target is brought to the front again.
 */
export async function requireFront(context: Rules, action: Action): Promise<HelperApp> {
  const { call, driver, target } = action;
  if (!context.access.isGranted(call.turnId, target)) throw notGrantedError(target);
  let front = await driver.frontApp();
  if (!front) {
    await pause(NO_FRONT_MS, call.signal);
    front = await driver.frontApp();
  }
  if (!front || front.pid === process.pid) front = await bringToFront(context, action);
  if (front && belongsTo(target, front, driver.platform)) return front;

  const windows = await driver.windows();
  if (!windows.some(({ pid }) => pid === target.pid)) throw targetClosedError(target);
  // If the user has just clicked on the other window, this pauses the run instead of failing the action.
  await context.session.guardInput(call, action.typed);
  log.info('not_front', { target: target.name, front: front?.name });
  throw notFrontError(action, front ? '다른 창이 앞에 있다.' : '지금 맨 앞 창이 없다.');
}

export async function bringToFront(context: Rules, action: Action): Promise<HelperApp | null> {
  const { call, driver, target, typed } = action;
  await context.session.guardInput(call, typed);
  return (await activate(driver, call, target.pid)) ?? (await driver.frontApp());
}
