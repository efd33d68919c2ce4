import type { ComputerDriver, HelperApp, HelperElement, HelperWindow } from '../../driver/computer-driver.ts';
import type { TurnCall } from '../../turn-call.ts';
import { belongsTo } from '../belongs-to.ts';
import { listElements } from '../list-elements.ts';
import type { TargetApp } from '../screen-memory.ts';

/** The commands that every action may use. Input is sent only by `DesktopInput`, which checks it. */
export type DesktopReader = Pick<
  ComputerDriver,
  | 'platform'
  | 'runningApps'
  | 'frontApp'
  | 'windows'
  | 'windowAt'
  | 'elementAt'
  | 'focus'
  | 'elements'
  | 'capture'
  | 'activate'
>;

/** A tool call that acts on an application. */
export interface Action {
  readonly call: TurnCall;
  readonly driver: DesktopReader;
  /** The application that the turn has last looked at. */
  readonly target: TargetApp;
  /** For a part of a longer text: how many characters were typed before it. */
  readonly typed?: number;
}

export async function isOwnProcess({ target, driver }: Action, pid: number): Promise<boolean> {
  if (pid === target.pid) return true;
  const apps = await driver.runningApps();
  return apps.some((app) => app.pid === pid && belongsTo(target, app, driver.platform));
}

/** The process to ask for the keyboard focus. A dialog may belong to a process of its own. */
export function focusOwner({ target }: Action, front: HelperApp): number {
  return front.ownerPid === target.pid ? front.pid : target.pid;
}

/** These window layers are the menu bar of macOS. */
export function isMenuBar({ layer }: HelperWindow): boolean {
  return layer === 24 || layer === 25;
}

/** Lists the elements as they are now, for pressing one of them. */
export async function pressableElements({ driver, target }: Action): Promise<HelperElement[]> {
  return (await listElements(driver, target, { maxValue: 1, store: true })).elements;
}
