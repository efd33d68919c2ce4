import { comparablePath } from '../../comparable-path.ts';
import type { ComputerDriver, HelperApp } from '../../driver/computer-driver.ts';
import { ComputerToolError } from '../../tool-error.ts';
import type { TurnCall } from '../../turn-call.ts';
import { blockedError, notGrantedError, targetClosedError } from '../refusals.ts';
import type { ScreenContext } from '../screen-context.ts';
import type { TargetApp } from '../screen-memory.ts';
import { ownWindowIds } from './own-windows.ts';

/** The current target of the turn, or else the first visible application that it may use. */
export async function chooseTargetApp(
  context: ScreenContext,
  driver: ComputerDriver,
  call: TurnCall,
): Promise<TargetApp> {
  const { access, memory } = context;
  const apps = await driver.runningApps();
  const target = memory.targetOf(call.turnId);
  if (!target) return await findTargetApp(context, driver, call, apps);
  // The system may have given the process id to another application.
  const isRunning = apps.some(({ pid, id }) => pid === target.pid && id === target.id);
  if (!isRunning) return adoptSuccessorApp(context, driver, call, apps, target);
  if (!access.isGranted(call.turnId, target)) throw notGrantedError(target);
  return target;
}

async function findTargetApp(
  { access, memory, overlay }: ScreenContext,
  driver: ComputerDriver,
  { turnId }: TurnCall,
  apps: readonly HelperApp[],
): Promise<TargetApp> {
  const ownIds = ownWindowIds(overlay);
  const shown = (await driver.windows())
    .filter(({ id, pid, layer }) => layer === 0 && pid !== process.pid && !ownIds.includes(id))
    .flatMap((window) => apps.find(({ pid }) => pid === window.pid) ?? [])
    .filter((app) => access.isGranted(turnId, app));
  const front = await driver.frontApp();
  const app = shown.find(({ pid }) => pid === front?.pid) ?? shown[0];
  if (app) return setTarget(memory, turnId, app);
  if (access.mode() !== 'allow_all' && access.grantedApps(turnId).length === 0) {
    throw new ComputerToolError(
      'app_not_granted',
      '허락받은 앱이 없다. 먼저 computer_request_apps로 쓸 앱과 이유를 알리고 허락을 받는다.',
    );
  }
  throw blockedError(
    'no_target',
    '화면에 보이는 허락 앱 창이 없다. 최소화했거나 항상 위에 떠 있는 창은 대상으로 고르지 않는다. ' +
      '쓸 앱을 app으로 주어 다시 본다. 사용자가 어떤 앱을 쓸지 말하지 않았으면 먼저 묻는다.',
  );
}

/** Some applications restart themselves: the target is then the new process of the same program. */
function adoptSuccessorApp(
  { access, memory, notes }: ScreenContext,
  { platform }: ComputerDriver,
  { turnId }: TurnCall,
  apps: readonly HelperApp[],
  target: TargetApp,
): TargetApp {
  const isWindows = platform === 'windows';
  const hasOwnProgram = target.path !== '' && !(isWindows && isPartOfWindows(target.path));
  const successor = apps.find(
    (app) =>
      hasOwnProgram &&
      app.pid !== target.pid &&
      comparablePath(platform, app.path) === comparablePath(platform, target.path) &&
      access.isGranted(turnId, app),
  );
  if (!successor) throw targetClosedError(target);
  notes.add('같은 실행 파일의 새 창으로 이어받았다.');
  return setTarget(memory, turnId, successor);
}

/** Programs in the Windows folder may host different applications, so the same path does not identify one. */
function isPartOfWindows(path: string): boolean {
  const folder = process.env.SystemRoot || process.env.windir || 'C:\\Windows';
  return path.toLowerCase().startsWith(`${folder.replace(/[\\/]+$/, '').toLowerCase()}\\`);
}

function setTarget(
  memory: ScreenContext['memory'],
  turnId: string,
  { pid, id, name, path }: HelperApp,
): TargetApp {
  const target = { pid, id, name, path };
  memory.setTarget(turnId, target);
  return target;
}
