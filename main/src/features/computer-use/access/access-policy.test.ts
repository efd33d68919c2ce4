import { expect, test, vi } from 'vitest';
import type { AppCategory, ComputerPlatform, ComputerUseMode } from '#shared/computer-use/apps.ts';
import { createTestConfig } from '../../../core/config/testing/test-config.ts';
import { SimulatedDesktop } from '../testing/simulated-desktop.ts';
import { createAccessPolicy } from './access-policy.ts';

const TURN = 'turn';

function createPolicy(
  platform: ComputerPlatform,
  mode: string,
  { desktop = new SimulatedDesktop(), allowed = [] as unknown[] } = {},
) {
  const config = createTestConfig({ 'computerUse.mode': mode, 'computerUse.allowedApps': allowed });
  const commands: string[] = [];
  desktop.onCommand = (name) => void commands.push(name);
  const driver = desktop.driver(platform);
  const policy = createAccessPolicy({ config, driver: async () => driver, platform });
  return { policy, config, desktop, commands };
}

const blockedApps: [ComputerPlatform, AppCategory, string][] = [
  ['mac', 'terminal', 'com.apple.Terminal'],
  ['mac', 'system_settings', 'com.apple.systempreferences'],
  ['mac', 'keychain', 'com.apple.Passwords'],
  ['mac', 'password_manager', 'com.1password.1password'],
  ['mac', 'script_runner', 'com.apple.Automator'],
  ['mac', 'browser', 'com.apple.Safari'],
  ['mac', 'system_ui', 'com.apple.loginwindow'],
  ['mac', 'self', 'com.kelbrin.torvan'],
  ['windows', 'terminal', 'PowerShell.exe'],
  ['windows', 'system_settings', 'regedit.exe'],
  ['windows', 'keychain', 'CredentialUIBroker.exe'],
  ['windows', 'password_manager', 'KeePass.exe'],
  ['windows', 'script_runner', 'mshta.exe'],
  ['windows', 'browser', 'msedge.exe'],
  ['windows', 'system_ui', 'explorer.exe'],
  ['windows', 'self', 'Torvan.exe'],
];

test.each(blockedApps)('on %s an application of the category %s is never controlled: %s', async (...row) => {
  const [platform, category, id] = row;
  const app = { id, name: 'Some tool' };
  for (const mode of ['ask', 'allow_all']) {
    const { policy, desktop } = createPolicy(platform, mode, { allowed: [app] });
    desktop.addApp(app);
    policy.grant(TURN, [app], 'always');
    expect(policy.isGranted(TURN, { id })).toBe(false);
    expect(policy.grantedApps(TURN)).toEqual([]);
    expect(await policy.request(TURN, ['Some tool'])).toMatchObject({
      status: 'blocked',
      apps: [{ app, status: 'blocked', blockReason: category }],
    });
  }
});

test.each<[ComputerUseMode, boolean, boolean, boolean]>([
  // mode, then whether an application is granted: allowed for the turn, on the allow list, any other
  ['off', false, false, false],
  ['ask', true, true, false],
  ['allow_all', true, true, true],
])('in the mode "%s" applications are granted', (mode, forTurn, onList, other) => {
  const { policy, config } = createPolicy('mac', 'ask', { allowed: [{ id: 'listed', name: 'Listed' }, 7] });
  policy.grant(TURN, [{ id: 'granted', name: 'Granted' }], 'once');
  config.set('computerUse.mode', mode);
  expect(policy.isGranted(TURN, { id: 'granted' })).toBe(forTurn);
  expect(policy.isGranted(TURN, { id: 'listed' })).toBe(onList);
  expect(policy.isGranted(TURN, { id: 'other' })).toBe(other);
  expect(policy.isGranted(TURN, { id: '' })).toBe(false);
});

test('a permission given once ends with the turn, one given for always stays', () => {
  const { policy } = createPolicy('mac', 'ask');
  const notes = { id: 'notes', name: 'Notes' };
  const mail = { id: 'mail', name: 'Mail' };
  policy.grant(TURN, [notes], 'once');
  policy.grant(TURN, [mail], 'always');
  expect(policy.grantedApps(TURN)).toEqual([notes, mail]);
  expect(policy.isGranted('another turn', notes)).toBe(false);
  policy.endTurn(TURN);
  expect(policy.grantedApps(TURN)).toEqual([mail]);
  expect(policy.allowList()).toEqual([mail]);
});

test('the earlier name of a mode is replaced in the settings, and an unknown mode counts as off', () => {
  expect(createPolicy('mac', 'Ask').policy.mode()).toBe('off');
  const { policy, config } = createPolicy('mac', 'auto');
  expect(policy.mode()).toBe('allow_all');
  const set = vi.fn();
  createAccessPolicy({ config: { get: config.get.bind(config), set }, driver: vi.fn(), platform: 'mac' });
  expect(set).toHaveBeenCalledWith('computerUse.mode', 'allow_all');
});

test.each<[string, ComputerPlatform, string | null]>([
  ['Notes', 'mac', 'notes'],
  ['notes.app', 'mac', 'notes'],
  ['메모', 'mac', 'notes'],
  ['메모'.normalize('NFD'), 'mac', 'notes'],
  // "Sticky Sketches" is running, but an installed application has exactly this name.
  ['Sketch', 'mac', 'sketch'],
  ['sticky', 'mac', 'sticky'],
  ['the Calendar application', 'mac', 'calendar'],
  // Several names contain it.
  ['calc', 'mac', null],
  ['word', 'mac', 'wordgame'],
  ['word', 'windows', 'WINWORD.EXE'],
  ['MS 워드', 'windows', null],
  ['한글', 'windows', null],
  [' . ', 'mac', null],
  ['nothing', 'mac', null],
])('the name "%s" on %s means %s', async (name, platform, id) => {
  const { policy, desktop } = createPolicy(platform, 'ask');
  desktop.addApp({ id: 'sticky', name: 'Sticky Sketches' });
  desktop.addApp({ id: '', name: 'Nothing' });
  desktop.installed = [
    { id: 'notes', name: 'Notes', altName: '메모' },
    { id: 'sketch', name: 'Sketch' },
    { id: 'calendar', name: 'Calendar' },
    { id: 'calc1', name: 'Calculator' },
    { id: 'calc2', name: 'Calc sheets' },
    { id: 'wordgame', name: 'Word game' },
    ...(platform === 'windows' ? [{ id: 'WINWORD.EXE', name: 'Office' }] : []),
  ];
  expect((await policy.resolve(name))?.id ?? null).toBe(id);
});

test('on Windows, system programs are blocked by name without asking the helper', async () => {
  const { policy, commands } = createPolicy('windows', 'allow_all');
  expect(await policy.decide(TURN, ['cmd', '파일 탐색기', 'Control Panel'])).toMatchObject([
    { blockReason: 'terminal' },
    { blockReason: 'system_ui' },
    { blockReason: 'system_settings' },
  ]);
  expect(commands).toEqual([]);
});

test('an application that is asked for by two names is decided on once', async () => {
  const { policy, desktop } = createPolicy('windows', 'ask', { allowed: [{ id: 'notes', name: 'Notes' }] });
  desktop.installed = [
    { id: 'excel.exe', name: 'Excel' },
    { id: 'notes', name: 'Notes' },
  ];
  const excel = {
    requested: 'Excel',
    app: { id: 'excel.exe', name: 'Excel' },
    status: 'needs_approval',
    inAllowList: false,
  };
  expect(await policy.request(TURN, ['Excel', '엑셀', 'Notes', 'Missing'])).toMatchObject({
    status: 'needs_card',
    apps: [
      excel,
      { requested: 'Notes', app: { id: 'notes', name: 'Notes' }, status: 'granted', inAllowList: true },
      { requested: 'Missing', app: null, status: 'not_found', inAllowList: false },
    ],
  });
  expect(await policy.request(TURN, ['Notes', 'Missing'])).toMatchObject({ status: 'granted' });
  expect(await policy.request(TURN, ['Missing'])).toMatchObject({ status: 'blocked' });
});

test('an application that has just been installed is found, without a search for every wrong name', async () => {
  vi.useFakeTimers();
  try {
    const { policy, desktop, commands } = createPolicy('mac', 'ask');
    const searches = () => commands.filter((name) => name === 'installedApps').length;
    expect(await policy.resolve('Notes')).toBeNull();
    desktop.installed = [{ id: 'notes', name: 'Notes' }];
    expect(await policy.resolve('Notes')).toBeNull();
    expect(searches()).toBe(1);
    vi.advanceTimersByTime(30_000);
    expect(await policy.resolve('Notes')).toMatchObject({ id: 'notes', path: '/apps/notes' });
    expect(searches()).toBe(2);
  } finally {
    vi.useRealTimers();
  }
});

test('a name in the allow list is only replaced by the application with exactly that name', async () => {
  const uninstalled = { id: 'Note', name: 'Note' };
  const chosen = { id: 'mail', name: 'Mail', path: '/apps/mail' };
  const { policy, desktop } = createPolicy('mac', 'ask', {
    allowed: [uninstalled, { id: 'Calendar', name: 'Calendar' }, chosen, { id: '캘린더', name: '캘린더' }],
  });
  desktop.installed = [
    { id: 'notes', name: 'Notes' },
    { id: 'com.example.calendar', name: 'Calendar', altName: '캘린더' },
    { id: 'mail', name: 'Mail' },
  ];
  await policy.normalizeAllowList();
  expect(policy.allowList()).toEqual([uninstalled, { id: 'com.example.calendar', name: 'Calendar' }, chosen]);
});

test('an entry that the user removes while names are looked up is not added again', async () => {
  const { policy, config, desktop } = createPolicy('mac', 'ask', {
    allowed: [
      { id: 'Calendar', name: 'Calendar' },
      { id: 'mail', name: 'Mail' },
    ],
  });
  desktop.installed = [{ id: 'com.example.calendar', name: 'Calendar' }];
  desktop.onCommand = () => config.set('computerUse.allowedApps', [{ id: 'Calendar', name: 'Calendar' }]);
  await policy.normalizeAllowList();
  expect(policy.allowList()).toEqual([{ id: 'com.example.calendar', name: 'Calendar' }]);
});

test('on Windows programs of the same file name stay allowed while another entry gets its identifier', async () => {
  const launchers = ['Game', 'Bank'].map((name) => ({
    id: 'launcher.exe',
    name,
    path: `C:\\${name}\\launcher.exe`,
  }));
  const { policy, desktop } = createPolicy('windows', 'ask', {
    allowed: [...launchers, { id: 'Calendar', name: 'Calendar' }],
  });
  desktop.installed = [{ id: 'calendar.exe', name: 'Calendar' }];
  await policy.normalizeAllowList();
  expect(policy.allowList()).toMatchObject([...launchers, { id: 'calendar.exe', name: 'Calendar' }]);
});

test('on Windows a program shares its permission with no other one of the same file name', async () => {
  const { policy, desktop } = createPolicy('windows', 'ask');
  const launcherOf = (folder: string) => ({
    id: 'launcher.exe',
    name: 'Launcher',
    path: ['C:', 'Program Files', folder, 'launcher.exe'].join('\\'),
  });
  const [game, bank] = [launcherOf('Game 1.2.0'), launcherOf('Bank')];
  policy.grant(TURN, [game], 'always');
  policy.endTurn(TURN);
  expect([game, bank, launcherOf('game 1.10.3')].map((app) => policy.isGranted(TURN, app))).toEqual([
    true,
    false,
    true,
  ]);
  desktop.installed = [game];
  expect((await policy.tellApart([bank])).map(({ name }) => name)).toEqual([`Launcher (${bank.path})`]);
  // Windows only opens its successor from the Store.
  const notepad = { id: 'notepad.exe', name: 'Notepad' };
  policy.grant(TURN, [{ ...notepad, path: String.raw`C:\Windows\System32\notepad.exe` }], 'once');
  const successor = String.raw`C:\Program Files\WindowsApps\Microsoft.WindowsNotepad_11_x64__8w\Notepad\Notepad.exe`;
  expect(policy.isGranted(TURN, { ...notepad, path: successor })).toBe(true);
});
