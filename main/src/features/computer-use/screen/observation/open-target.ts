import type { AppCategory } from '#shared/computer-use/apps.ts';
import { untilAborted } from '../../../../core/async/until-aborted.ts';
import { type KnownApp, type NamedApp, wholeNameOf } from '../../access/app-names.ts';
import { appCategoryOf } from '../../access/blocked-apps.ts';
import { isSameProgram } from '../../access/same-program.ts';
import type { ComputerDriver, HelperApp } from '../../driver/computer-driver.ts';
import { ComputerToolError } from '../../tool-error.ts';
import type { TurnCall } from '../../turn-call.ts';
import { activate } from '../activate.ts';
import { readUntil } from '../read-until.ts';
import { blockedError, notGrantedError } from '../refusals.ts';
import type { ScreenContext } from '../screen-context.ts';
import type { TargetApp } from '../screen-memory.ts';
import { stepLabel } from '../step-label.ts';

const START_READS = { times: 25, pauseMs: 200 };

/**
 * Opens the application that the agent names, or brings it to the front, and makes it the target of the turn. If no
 * window appears in time, the look that follows reports it.
 */
export async function openTargetApp(
  context: ScreenContext,
  driver: ComputerDriver,
  call: TurnCall,
  name: string,
): Promise<TargetApp> {
  const app = await resolveGrantedApp(context, driver, call, name);
  const isMeant = (other: HelperApp) => isSameProgram(driver.platform, app, other);
  const running = findRunning(context, call, (await driver.runningApps()).filter(isMeant));
  const target = running
    ? await bringForward(context, driver, call, app, running)
    : await launch(context, driver, call, app);
  context.memory.setTarget(call.turnId, target);
  return target;
}

async function resolveGrantedApp(
  { access }: ScreenContext,
  { platform }: ComputerDriver,
  { turnId, signal }: TurnCall,
  name: string,
): Promise<KnownApp> {
  const app = await untilAborted(access.resolve(name), signal);
  if (!app) {
    throw new ComputerToolError('invalid_input', `'${name}' 앱을 찾지 못했다. 설치된 앱 이름으로 준다.`);
  }
  requireUnblocked(platform, app);
  if (!access.isGranted(turnId, app)) {
    throw new ComputerToolError(
      'app_not_granted',
      `${app.name}은(는) 아직 허락받지 않았다. computer_request_apps로 앱과 이유를 알리고 허락을 받는다.`,
      { app: app.name },
    );
  }
  return app;
}

/** If the application has several processes, the current target of the turn is preferred. */
function findRunning(
  { memory }: ScreenContext,
  { turnId }: TurnCall,
  processes: readonly HelperApp[],
): HelperApp | undefined {
  const target = memory.targetOf(turnId);
  return processes.find(({ pid }) => pid === target?.pid) ?? processes[0];
}

async function bringForward(
  context: ScreenContext,
  driver: ComputerDriver,
  call: TurnCall,
  { id, name, path = '' }: KnownApp,
  running: HelperApp,
): Promise<TargetApp> {
  const front = await driver.frontApp();
  if (front?.pid !== running.pid) {
    await beginOpening(context, call, name);
    await activate(driver, call, running.pid);
    context.notes.add(`${name}을(를) 앞으로 가져왔다.`);
  }
  await waitForWindow(driver, call, running.pid);
  return { pid: running.pid, id, name, path: running.path || path };
}

async function launch(
  context: ScreenContext,
  driver: ComputerDriver,
  call: TurnCall,
  app: KnownApp,
): Promise<TargetApp> {
  await beginOpening(context, call, app.name);
  const namesakes = (await driver.runningApps()).filter(({ id }) => id === app.id);
  const launchedPid = await driver.launch(app.id);
  const launchCount = context.memory.countLaunch(app.id);
  const opened = await findLaunched(driver, call, app, launchedPid);
  const pid = opened?.pid ?? launchedPid;
  const isNamesake = namesakes.some((each) => each.pid === pid);
  if (opened) requireOpened(context, driver, call, opened, { isNamesake });
  const { id, name } = opened && opened.id !== app.id ? opened : app;
  await waitForWindow(driver, call, pid);
  if ((await driver.frontApp())?.pid !== pid) {
    await context.session.ready(call);
    await activate(driver, call, pid);
  }
  context.notes.add(
    `${name}을(를) 열었다. 지난 문서·탭이 복원됐을 수 있다. ` +
      '새 문서에 써야 하면 새 문서·새 탭을 연 뒤 창 제목이 바뀐 것을 확인하고 입력한다.',
  );
  if (launchCount > 1) {
    context.notes.add(
      `이번 요청에서 ${name}을(를) ${launchCount}번째 열었다. 닫은 뒤 다시 열면 앱이 같은 문서를 복원할 수 있다. ` +
        '닫기를 되풀이하지 말고 사용자에게 알린다.',
    );
  }
  return { pid, id, name, path: opened?.path || app.path || '' };
}

/** The started process may end at once and leave the work to another process of the application. */
async function findLaunched(
  driver: ComputerDriver,
  { signal }: TurnCall,
  app: NamedApp,
  launchedPid: number,
): Promise<HelperApp | undefined> {
  return await readUntil({ ...START_READS, signal }, async () => {
    const apps = await driver.runningApps();
    return apps.find(({ pid }) => pid === launchedPid) ?? apps.find(({ id }) => id === app.id);
  });
}

/**
 * What a granted program has opened is granted as well, unless it is blocked. A window that was there before may belong to
 * another program of that file name.
 */
function requireOpened(
  { access }: ScreenContext,
  { platform }: ComputerDriver,
  { turnId }: TurnCall,
  opened: HelperApp,
  { isNamesake }: { isNamesake: boolean },
): void {
  requireUnblocked(platform, opened);
  if (access.isGranted(turnId, opened)) return;
  if (isNamesake) throw notGrantedError({ name: wholeNameOf(platform, opened) });
  access.grant(turnId, [opened], 'once');
}

/** Waits while the run is paused, so that no application comes to the front while the user works. */
async function beginOpening(
  { session, translate }: ScreenContext,
  call: TurnCall,
  name: string,
): Promise<void> {
  await session.ready(call);
  session.begin(call, null, stepLabel(translate, 'open_app', name), name);
}

async function waitForWindow(driver: ComputerDriver, { signal }: TurnCall, pid: number): Promise<void> {
  await readUntil({ ...START_READS, signal }, async () =>
    (await driver.windows()).find((window) => window.pid === pid && window.layer === 0),
  );
}

function requireUnblocked(platform: ComputerDriver['platform'], { id, name }: NamedApp): void {
  const category = appCategoryOf(platform, id);
  if (category) throw blockedError(category, blockedAppMessage(name, category));
}

function blockedAppMessage(name: string, category: AppCategory): string {
  switch (category) {
    case 'browser':
      return `${name}은(는) 브라우저다. 웹 작업은 browser 도구(앱 내장 브라우저)를 쓴다.`;
    case 'self':
      return 'Torvan 자신은 조작할 수 없다(영구 금지). 다시 요청하지 않는다.';
    default:
      return (
        `${name}은(는) 정책상 영구 금지 앱(${category})이라 어떤 설정·승인으로도 조작할 수 없다. ` +
        '다시 요청해도 같으니 요청하지 않고, 그 일은 사용자가 직접 하도록 안내한다.'
      );
  }
}
