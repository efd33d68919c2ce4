import { expect, test, vi } from 'vitest';
import type { ComputerPlatform, ComputerUseMode } from '#shared/computer-use/apps.ts';
import type { Box, OcrLine } from '../../driver/computer-driver.ts';
import type { SimulatedApp, SimulatedElement } from '../../testing/simulated-desktop.ts';
import { SimulatedRun, withoutWaiting, withSimulatedTime } from '../../testing/simulated-run.ts';
import { ComputerToolError } from '../../tool-error.ts';
import { captureSize } from '../capture-size.ts';
import type { LookRequest } from '../screen-executor.ts';
import { createScreenObserver } from './create-screen-observer.ts';

withSimulatedTime();

const FIELD: Box = [110, 110, 380, 380];

function start({ mode, platform }: { mode?: ComputerUseMode; platform?: ComputerPlatform } = {}) {
  const run = new SimulatedRun({ ...(mode && { mode }), ...(platform && { platform }) });
  const observer = createScreenObserver(run.context);
  /** The observation, or the code and rule of a refusal. */
  const look = async (request: Partial<LookRequest> = {}, turnId = 'turn') => {
    observer.markTurn(turnId);
    try {
      return await withoutWaiting(observer.look(run.call(turnId), { image: false, ...request }));
    } catch (error) {
      if (error instanceof ComputerToolError) return error.failure;
      throw error;
    }
  };
  const addApp = (id: string, elements?: SimulatedElement[], more?: Partial<SimulatedApp>) => {
    const app = run.desktop.addApp({ id, ...more }, elements);
    run.access.grant('turn', [app], 'once');
    return app;
  };
  return { run, observer, look, addApp };
}

test('a look describes the windows of the application', async () => {
  const { look, addApp, run } = start();
  const text = 'Dear Mina, the meeting has moved to three in the afternoon.';
  const elements = ['Save', 'Print', 'Close'].map((title, i) => ({
    role: 'AXButton',
    title,
    box: [110 + 50 * i, 100, 40, 10] as const,
  }));
  addApp('Notes', [...elements, { role: 'AXTextArea', value: text, box: FIELD }]);
  expect(await look()).toEqual({
    observation: {
      app: 'Notes',
      window_title: 'Notes',
      elements: [
        { ref: 0, role: 'Button', name: 'Save', box: [110, 100, 150, 110] },
        { ref: 1, role: 'Button', name: 'Print', box: [160, 100, 200, 110] },
        { ref: 2, role: 'Button', name: 'Close', box: [210, 100, 250, 110] },
        { ref: 3, role: 'TextArea', name: '', box: [110, 110, 490, 490], value: text },
      ],
      elements_total: 4,
    },
    notes: [],
    ocr: '',
    shot: null,
  });
  expect(run.session.state).toMatchObject({ status: 'running', app: 'Notes' });
});

test('a screenshot contains only windows of granted applications', async () => {
  const { look, addApp, run } = start();
  run.desktop.addApp({ id: 'Bank' });
  const notes = addApp('Notes');
  run.desktop.bringToFront(notes.pid);
  const capture = vi.spyOn(await run.context.driver(), 'capture');
  expect(await look({ image: true })).toMatchObject({
    shot: {
      image: { media_type: 'image/png', data: Buffer.from('picture').toString('base64') },
      width: 1000,
      height: 1000,
      display_id: 1,
      windows: [{ app: 'Notes', title: 'Notes' }],
    },
  });
  expect(capture.mock.lastCall?.[0].include).toEqual([
    'Notes',
    'com.apple.appkit.xpc.openAndSavePanelService',
    'com.apple.quicklook.QuickLookUIService',
  ]);
});

test('text of the window is recognised from the picture if its elements contain little text', async () => {
  const { look, addApp, run } = start();
  addApp('Game', [{ role: 'AXButton', title: 'New game', box: [110, 110, 40, 10] }]);
  const line = (text: string, x: number): OcrLine => ({ text, conf: 0.9, box: [x, 0.2, 0.1, 0.1] });
  const ocr = [line('Score 7', 0.2), line('New game', 0.2), line('Outside', 0.8)];
  vi.spyOn(await run.context.driver(), 'capture').mockImplementation(async ({ ocr: isAsked }) => ({
    png: Buffer.from(''),
    width: 10,
    height: 10,
    ...(isAsked && { ocr }),
  }));
  expect(await look()).toMatchObject({
    ocr: '"Score 7" (250,250)',
    observation: { text: 'OS 문자 인식(요소 목록에 없는 글):\n"Score 7" (250,250)' },
    shot: null,
  });
});

test('element numbers stay valid after a screenshot, but not after their turn', async () => {
  const { look, addApp, run, observer } = start();
  addApp('Notes', [
    { role: 'AXButton', title: 'Save', box: FIELD },
    { role: 'AXButton', title: 'Far away', box: [2000, 0, 10, 10] },
  ]);
  const refs = () => [...(run.context.memory.lookOf('turn')?.elements.keys() ?? [])];
  await look({ image: true });
  expect(refs()).toEqual([]);
  await look();
  await look({ image: true });
  expect(refs()).toEqual([0]);
  observer.reset('another turn');
  expect(refs()).toEqual([0]);
  observer.reset('turn');
  expect(refs()).toEqual([]);
  addApp('Mail', [{ role: 'AXButton', title: 'Send', box: FIELD }]);
  expect(await look({ app: 'Mail' })).toMatchObject({ observation: { elements: [{ ref: 0 }] } });
});

test('a look reports what covers the window, without the names of applications that are not granted', async () => {
  const { look, addApp, run } = start();
  for (const id of ['Bank', 'Diary', 'Chat']) run.desktop.addApp({ id });
  run.desktop.apps[1]?.windows.forEach((window) => {
    window.layer = 3;
    window.box = [100, 100, 100, 100];
  });
  const notes = addApp('Notes');
  const mail = addApp('Mail');
  const hidden =
    '지금 맨 앞 앱은 허락 밖이다(이름은 알리지 않음). Notes이(가) 맨 앞이 아니면 입력하지 않는다. ' +
    '입력하려면 app을 주어 다시 봐서 앞으로 가져온다.';
  const covered = (range: string, kind: string) =>
    `Notes 창의 ${range} 부분을 허락 밖 창이 덮고 있다(${kind}). ` +
    '그곳을 누르면 실행기가 대상 창을 올리거나 비켜 옮긴 뒤 누른다.';
  const looked = await look();
  expect(looked).toMatchObject({
    notes: [
      hidden,
      covered('(100,100)~(200,200)', '시스템 경고·떠 있는 창'),
      covered('(100,100)~(500,500)', '다른 앱 창'),
    ],
  });
  expect(JSON.stringify(looked)).not.toMatch(/Bank|Diary|Chat/);

  run.desktop.apps = [mail, notes];
  notes.windows = [{ id: 1, title: 'Palette', layer: 3, box: FIELD, elements: [] }];
  expect(await look()).toMatchObject({
    observation: { app: 'Notes', window_title: null },
    notes: [
      expect.stringContaining('지금 맨 앞 앱: Mail.'),
      'Notes 창이 화면에 없다. app을 주어 다시 보면 앞으로 가져온다.',
    ],
  });

  // A dialog of the application itself does not count, although another process shows it.
  run.desktop.apps = [notes];
  run.desktop.addApp({ id: 'Dialogs', ownerPid: notes.pid });
  notes.windows = [{ id: 2, title: 'Notes', layer: 0, box: FIELD, elements: [] }];
  run.desktop.apps.reverse();
  expect(await look()).toMatchObject({ notes: [] });
});

test("a look does not report Torvan's own windows over the application", async () => {
  const { look, addApp, run } = start();
  const notes = addApp('Notes');
  const overlay = [7, 8].map((id) => ({ id, title: '', layer: 3, box: FIELD, elements: [] }));
  run.desktop.addApp({ id: 'torvan', windows: overlay });
  run.desktop.bringToFront(notes.pid);
  Object.assign(run.context.overlay, { panelWindowId: () => 7, glowWindowIds: () => [8] });
  expect(await look()).toMatchObject({ observation: { app: 'Notes' }, notes: [] });
});

test('without a name, the application in front becomes the target if it is granted', async () => {
  const { look, addApp, run } = start();
  expect(await look()).toMatchObject({ code: 'app_not_granted' });
  run.desktop.addApp({ id: 'Bank' });
  const palette = addApp('Palette');
  for (const window of palette.windows) window.layer = 3;
  const ownPid = addApp('Own', [], { pid: process.pid });
  expect(await look()).toMatchObject({ code: 'blocked', rule: 'no_target' });
  const notes = addApp('Notes');
  const mail = addApp('Mail');
  expect(await look()).toMatchObject({ observation: { app: 'Notes' } });
  // It stays the target when others come to the front, but not for other turns.
  run.desktop.bringToFront(mail.pid);
  expect(await look()).toMatchObject({ observation: { app: 'Notes' } });
  run.access.grant('next turn', [notes, mail, ownPid], 'once');
  expect(await look({}, 'next turn')).toMatchObject({ observation: { app: 'Mail' } });
  run.access.endTurn('next turn');
  expect(await look({}, 'next turn')).toMatchObject({ code: 'app_not_granted', app: 'Mail' });
});

test('in the mode "allow_all" only blocked applications are not chosen', async () => {
  const { look, run } = start({ mode: 'allow_all' });
  run.desktop.addApp({ id: 'com.apple.Terminal', name: 'Terminal' });
  expect(await look()).toMatchObject({ rule: 'no_target' });
  run.desktop.addApp({ id: 'Notes' });
  expect(await look({ image: true })).toMatchObject({
    observation: { app: 'Notes' },
    shot: { windows: [{ app: 'Notes' }] },
  });
});

test.each<[string, ComputerPlatform, Partial<SimulatedApp>, string | null]>([
  ['another process of the same program', 'mac', { path: '/apps/notes' }, 'Notes 2'],
  ['another program', 'mac', { path: '/apps/Notes' }, null],
  ['a path in another case', 'windows', { path: '/APPS/notes' }, 'Notes 2'],
  ['a program that is never controlled', 'mac', { path: '/apps/notes', id: 'com.apple.Terminal' }, null],
])(
  'a closed target is only replaced by a process of the same program: %s',
  async (_, platform, successor, adopted) => {
    const { look, addApp, run } = start({ platform });
    const notes = addApp('Notes', [], { path: '/apps/notes' });
    await look();
    run.desktop.apps = [];
    addApp('Notes', [], { name: 'Notes 2', ...successor });
    const closed = { code: 'failed', rule: 'target_closed', app: notes.name };
    expect(await look()).toMatchObject(adopted ? { observation: { app: adopted } } : closed);
    expect(run.context.notes.take().notes).toEqual(adopted ? ['같은 실행 파일의 새 창으로 이어받았다.'] : []);
  },
);

test('programs in the Windows folder are not replaced, because they may host other applications', async () => {
  vi.stubEnv('SystemRoot', 'D:\\Windows\\');
  const { look, addApp, run } = start({ platform: 'windows' });
  const path = 'd:\\windows\\system32\\host.exe';
  addApp('Host', [], { path });
  await look();
  run.desktop.apps = [];
  addApp('Host', [], { path });
  expect(await look()).toMatchObject({ rule: 'target_closed' });
  vi.unstubAllEnvs();
});

test('another application with the process id of the closed target is not mistaken for it', async () => {
  const { look, addApp, run } = start();
  const { pid } = addApp('Notes');
  await look();
  run.desktop.apps = [];
  run.desktop.addApp({ id: 'Bank', pid });
  expect(await look()).toMatchObject({ rule: 'target_closed', app: 'Notes' });
});

test('an application that the agent names comes to the front', async () => {
  const { look, addApp, run } = start();
  const mail = addApp('Mail');
  addApp('Notes');
  const second = addApp('Notes');
  expect(await look({ app: 'Notes' })).toMatchObject({ observation: { app: 'Notes' }, notes: [] });
  expect(run.context.notes.take().notes).toEqual(['Notes을(를) 앞으로 가져왔다.']);
  expect(await look({ app: 'Notes' })).toMatchObject({ notes: [] });
  expect(run.context.notes.take().notes).toEqual([]);
  // If there are two processes, the current target of the turn is chosen.
  run.context.memory.setTarget('turn', second);
  run.desktop.bringToFront(mail.pid);
  await look({ app: 'notes' });
  expect(run.desktop.apps[0]).toBe(second);
});

test('an application that is not running is started', async () => {
  const { look, run } = start();
  const opens = () => run.desktop.addApp({ id: 'notes', name: 'Notes' });
  run.desktop.installed = [{ id: 'notes', name: 'Notes', opens }];
  run.desktop.addApp({ id: 'Bank' });
  expect(await look({ app: 'Notes' })).toMatchObject({ code: 'app_not_granted', app: 'Notes' });
  run.access.grant('turn', [{ id: 'notes', name: 'Notes' }], 'once');
  expect(await look({ app: 'Notes' })).toMatchObject({ observation: { app: 'Notes' }, notes: [] });
  expect(run.context.notes.take().notes).toEqual([expect.stringContaining('Notes을(를) 열었다.')]);
  run.desktop.apps = [];
  await look({ app: 'Notes' });
  expect(run.context.notes.take().notes).toEqual([
    expect.stringContaining('Notes을(를) 열었다.'),
    expect.stringContaining('이번 요청에서 Notes을(를) 2번째 열었다.'),
  ]);
});

test('an application that was opened by a launcher is checked by its own identifier', async () => {
  const { look, run } = start();
  const launcher = { id: 'launcher', name: 'Launcher' };
  run.access.grant('turn', [launcher], 'once');
  const open = (id: string, name: string) => () => run.desktop.addApp({ id, name });
  run.desktop.installed = [{ ...launcher, opens: open('editor', 'Editor') }];
  expect(await look({ app: 'Launcher' })).toMatchObject({ observation: { app: 'Editor' } });
  expect(run.access.isGranted('turn', { id: 'editor' })).toBe(true);
  run.desktop.installed = [{ ...launcher, opens: open('com.apple.Safari', 'Safari') }];
  expect(await look({ app: 'Launcher' })).toEqual({
    code: 'blocked',
    rule: 'browser',
    message: 'Safari은(는) 브라우저다. 웹 작업은 browser 도구(앱 내장 브라우저)를 쓴다.',
  });
});

test('on Windows a permission holds for what the program opens, but for no other program of that file name', async () => {
  const { look, run } = start({ platform: 'windows' });
  const mail = { id: 'app.exe', name: 'Mail', path: String.raw`C:\Mail\app.exe` };
  run.access.grant('turn', [mail], 'once');
  const bank = run.desktop.addApp({ ...mail, name: 'Bank', path: String.raw`C:\Bank\app.exe` });
  run.desktop.installed = [{ ...mail, opens: () => bank }];
  expect(await look({ app: 'Mail' })).toMatchObject({
    code: 'app_not_granted',
    app: String.raw`Bank (C:\Bank\app.exe)`,
  });
  const opens = () => run.desktop.addApp({ ...mail, path: String.raw`D:\Data\Mail\app.exe` });
  run.desktop.installed = [{ ...mail, opens }];
  expect(await look({ app: 'Mail' })).toMatchObject({ observation: { app: 'Mail' } });
});

test('an application is found even if the process that was started ends at once', async () => {
  const { look, run } = start();
  run.access.grant('turn', [{ id: 'notes', name: 'Notes' }], 'once');
  run.desktop.installed = [{ id: 'notes', name: 'Notes' }];
  const driver = await run.context.driver();
  vi.spyOn(driver, 'launch').mockImplementation(async () => {
    setTimeout(() => run.desktop.addApp({ id: 'notes', name: 'Notes' }), 1000);
    return 7;
  });
  expect(await look({ app: 'Notes' })).toMatchObject({ observation: { app: 'Notes' } });
});

test.each([
  ['Nothing', { code: 'invalid_input', message: "'Nothing' 앱을 찾지 못했다. 설치된 앱 이름으로 준다." }],
  ['Torvan', { rule: 'self', message: 'Torvan 자신은 조작할 수 없다(영구 금지). 다시 요청하지 않는다.' }],
  ['Terminal', { rule: 'terminal', message: expect.stringContaining('정책상 영구 금지 앱(terminal)') }],
])('%s is not opened', async (app, refusal) => {
  const { look, run } = start({ mode: 'allow_all' });
  const opens = vi.fn();
  run.desktop.installed = [
    { id: 'com.kelbrin.torvan', name: 'Torvan', opens },
    { id: 'com.apple.Terminal', name: 'Terminal', opens },
  ];
  expect(await look({ app })).toMatchObject(refusal);
  expect(opens).not.toHaveBeenCalled();
});

test.each(['Notes', 'Mail'])('no application is opened after the turn has ended: %s', async (app) => {
  let isDone = false;
  for (let last = 1; !isDone; last++) {
    const { look, run } = start({ mode: 'allow_all' });
    run.desktop.addApp({ id: 'Bank' });
    run.desktop.addApp({ id: 'Notes' });
    run.desktop.installed = [{ id: 'Mail', name: 'Mail', opens: () => run.desktop.addApp({ id: 'Mail' }) }];
    const commands: string[] = [];
    run.desktop.onCommand = (name) => {
      if (commands.push(name) === last) run.endTurn();
    };
    const looked = look({ app });
    isDone = await looked.then(
      () => true,
      () => false,
    );
    if (isDone) expect(commands.length).toBeLessThan(last);
    else await expect(looked).rejects.toThrow('run_stopped');
    const late = commands.slice(last);
    expect(late).not.toContain('activate');
    expect(late).not.toContain('launch');
  }
});

test.each(['Notes', 'Mail'])('no application is opened while the run is paused: %s', async (app) => {
  const { look, run } = start({ mode: 'allow_all' });
  const bank = run.desktop.addApp({ id: 'Bank' });
  run.desktop.addApp({ id: 'Notes' });
  run.desktop.installed = [{ id: 'Mail', name: 'Mail', opens: () => run.desktop.addApp({ id: 'Mail' }) }];
  let isStarting = false;
  const takeOver = () => {
    run.session.hold();
    setTimeout(() => run.session.resume(), 60_000);
  };
  run.session.begin(run.call(), null, '', '');
  takeOver();
  run.desktop.onCommand = (name) => {
    if (name === 'launch' || name === 'activate') expect(run.session.state.status).toBe('running');
    if (name === 'launch') isStarting = true;
    if (name !== 'windows' || !isStarting) return;
    // The user works in another window while the application starts.
    isStarting = false;
    run.desktop.bringToFront(bank.pid);
    takeOver();
  };
  expect(await look({ app })).toMatchObject({ observation: { app }, notes: [] });
  expect(run.desktop.apps[0]?.id).toBe(app);
});

test('a look shows the display with the largest window', async () => {
  const { look, addApp, run } = start();
  const notes = addApp('Notes');
  const [small] = notes.windows;
  if (small) notes.windows.push({ ...small, id: 1, title: 'Large', box: [-900, 0, 900, 900] });
  const bounds = { x: -1000, y: 0, width: 1000, height: 1000 };
  const matching = vi.fn(() => ({ id: 2, bounds, workArea: bounds }));
  run.context.displays = { ...run.context.displays, matching };
  expect(await look({ image: true })).toMatchObject({
    observation: { window_title: 'Notes' },
    shot: { display_id: 2 },
  });
  expect(matching).toHaveBeenCalledWith([-900, 0, 900, 900]);
  expect(run.context.memory.lookOf('turn')?.frame).toEqual(bounds);
});

test('after the user has signed in, the agent gets a new look at the screen', async () => {
  const { run, observer, addApp } = start();
  addApp('Mail', [{ role: 'AXButton', title: 'Sign in', box: FIELD }]);
  observer.markTurn('turn');
  const login = observer.requestLogin(run.call(), { app: 'Mail', reason: 'Your mail' });
  await vi.waitFor(() =>
    expect(run.session.state).toMatchObject({
      status: 'paused',
      reason: 'login',
      login: { reason: 'Your mail' },
    }),
  );
  // Some applications restart after signing in.
  const path = run.desktop.apps[0]?.path ?? '';
  run.desktop.apps = [];
  addApp('Mail', [{ role: 'AXButton', title: 'New message', box: FIELD }], { path });
  run.session.resume();
  expect(await withoutWaiting(login)).toMatchObject({
    how: 'confirmed',
    observation: { elements: [{ name: 'New message' }] },
  });
});

test('large displays are captured at a reduced size', () => {
  expect(captureSize({ width: 3840, height: 2160 })).toEqual({ width: 1920, height: 1080 });
  expect(captureSize({ width: 1920, height: 1600 })).toEqual({ width: 1732, height: 1443 });
  expect(captureSize({ width: 1440, height: 900 })).toEqual({ width: 1440, height: 900 });
});
