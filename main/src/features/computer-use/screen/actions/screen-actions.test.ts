import { expect, test, vi } from 'vitest';
import type { ComputerPlatform, ComputerUseMode } from '#shared/computer-use/apps.ts';
import { type FileStatus, userFiles } from '../../../../core/user-files/user-files.ts';
import { type Box, HelperError } from '../../driver/computer-driver.ts';
import type { PanelAnswer } from '../../overlay/overlay.ts';
import type { SimulatedApp, SimulatedElement, SimulatedWindow } from '../../testing/simulated-desktop.ts';
import { SimulatedRun, withoutWaiting, withSimulatedTime } from '../../testing/simulated-run.ts';
import { ComputerToolError } from '../../tool-error.ts';
import { createScreenExecutor } from '../create-screen-executor.ts';

withSimulatedTime();

const button = (title: string, more: Partial<SimulatedElement> = {}): SimulatedElement => ({
  role: 'AXButton',
  title,
  box: [0, 0, 80, 20],
  ...more,
});
const field = (title: string, more: Partial<SimulatedElement> = {}): SimulatedElement => ({
  role: 'AXTextField',
  title,
  box: [0, 0, 200, 20],
  ...more,
});
const menuItem = (title: string, more: Partial<SimulatedElement> = {}): SimulatedElement => ({
  role: 'AXMenuItem',
  title,
  menuIndex: 1,
  box: [0, 0, 80, 20],
  ...more,
});
const row = (title: string): SimulatedElement => ({ role: 'AXRow', title, box: [0, 0, 80, 20] });
/** Of an application that draws itself and describes nothing. */
const drawn = (title: string): SimulatedElement => ({ role: '', title, isDrawn: true, box: [0, 0, 80, 20] });
const passwordField = (more: Partial<SimulatedElement> = {}) =>
  field('Password', { subrole: 'AXSecureTextField', ...more });

const rowBox = ({ box: [, , width, height] }: SimulatedElement, row: number) =>
  [110, 110 + row * 30, width, height] as const;

interface Scene {
  run: SimulatedRun;
  notes: SimulatedApp;
}

interface Case {
  name: string;
  /** Its identifier, which tells how it treats keys. */
  app?: string;
  elements?: SimulatedElement[];
  platform?: ComputerPlatform;
  mode?: ComputerUseMode;
  /** What happens between the look at the screen and the action. */
  before?(scene: Scene): unknown;
  answer?(scene: Scene): PanelAnswer;
  act: ['click' | 'typeText' | 'key' | 'scroll', Record<string, unknown>];
  /** The result of the call, or the code and rule of a refusal. */
  gets: string;
  /** The input that applications received. */
  received: string[];
  asked?: string[];
  /** Part of the notes for the agent. */
  told?: string;
}

async function play(scenario: Omit<Case, 'name' | 'gets' | 'received'>) {
  const { app = 'notes.app', elements = [], platform, mode, before, answer } = scenario;
  const [operation, input] = scenario.act;
  const run = new SimulatedRun({ ...(platform && { platform }), ...(mode && { mode }) });
  const inRows = elements.map((element, row) => ({ ...element, box: rowBox(element, row) }));
  const notes = run.desktop.addApp({ id: app, name: 'Notes' }, inRows);
  const scene = { run, notes };
  run.access.grant('turn', [notes], 'once');
  run.answer = () => answer?.(scene) ?? 'allow';
  const executor = createScreenExecutor(run.context);
  executor.markTurn('turn');
  await withoutWaiting(executor.look(run.call(), { image: false }));
  await before?.(scene);
  const work = executor[operation](run.call(), input);
  const gets = await withoutWaiting(work).catch((error) => {
    if (!(error instanceof ComputerToolError)) return error.message;
    return [error.code, error.extra.rule].filter(Boolean).join('/');
  });
  run.endTurn();
  const received = run.desktop.inputs.map((input) => {
    if (input.kind === 'type') return `type ${input.text}`;
    if (input.kind === 'key') return `key ${[...input.mods, input.key].join('+')}`;
    return 'label' in input ? `${input.kind} ${input.label}` : input.kind;
  });
  const asked = run.questions.map((question) => ('label' in question ? question.label : question.kind));
  const told = executor.takeCallRecords().notes.join('\n');
  return { gets, received, asked, told };
}

const click = (input: Record<string, unknown>): Case['act'] => ['click', input];
const type = (text: string, input = {}): Case['act'] => ['typeText', { text, ...input }];
const key = (keys: string): Case['act'] => ['key', { keys }];

/** The user switches to another application. */
const leave = ({ run }: Scene) => run.desktop.bringToFront(run.desktop.addApp({ id: 'chat.app' }).pid);
/** Another application shows something above all windows. */
const float =
  (box: Box) =>
  ({ run }: Scene) => {
    const warning = { id: 1, title: '', layer: 8, box, elements: [] };
    run.desktop.addApp({ id: 'chat.app', windows: [warning] });
  };
/** The menu has a window of its own, while the focus is still said to be in the text below. */
const openMenu = (scene: Scene) => {
  const menu = { id: 9, title: '', layer: 101, box: [600, 600, 80, 80] as const, elements: [] };
  scene.notes.windows.push(menu);
  focusOn(0)(scene);
};
const showPanel = ({ run }: Scene) => {
  const panel = { id: 7, title: '', layer: 3, box: [100, 100, 100, 100] as const, elements: [] };
  run.desktop.addApp({ id: 'torvan', windows: [panel] });
};
const hidePanel = ({ run }: Scene) => {
  run.desktop.apps = run.desktop.apps.filter(({ id }) => id !== 'torvan');
};
const focusOn =
  (index: number) =>
  ({ run, notes }: Scene) =>
    run.desktop.focus(notes.windows[0]?.elements[index]);
const openDocument =
  (document: string) =>
  ({ notes }: Scene) => {
    if (notes.windows[0]) notes.windows[0].document = document;
  };
const renameFirst =
  (title: string) =>
  ({ notes }: Scene) => {
    const first = notes.windows[0]?.elements[0];
    if (first) first.title = title;
  };
const typed = (text: string) => `"${text}"(${text.length}자)를 입력했다. 요청한 글과 다르면 고친다.`;

const clicks: Case[] = [
  {
    name: 'presses a button without the pointer',
    elements: [button('Next')],
    act: click({ ref: 0 }),
    gets: '"Next"을(를) 눌렀다.',
    received: ['press Next'],
  },
  {
    name: 'clicks with the pointer if there is a modifier',
    elements: [button('Next')],
    act: click({ ref: 0, modifiers: ['shift'], double: true }),
    gets: '"Next"을(를) 더블클릭했다.',
    received: ['click Next'],
  },
  {
    name: 'reports that another application was opened, but not which one',
    elements: [button('Next')],
    before: (scene) => {
      const [next] = scene.notes.windows[0]?.elements ?? [];
      if (next) next.onPress = () => leave(scene);
    },
    act: click({ ref: 0 }),
    gets: '"Next"을(를) 눌렀다.',
    received: ['press Next'],
    told: '허락 밖 앱이 앞으로 나왔다',
  },
  {
    name: 'clicks a point',
    elements: [button('Next')],
    act: click({ x: 120, y: 120 }),
    gets: '좌표 (120,120)을(를) 클릭했다.',
    received: ['click Next'],
  },
  {
    name: 'refuses an element together with a point outside of it',
    elements: [button('Next')],
    act: click({ ref: 0, x: 400, y: 400 }),
    gets: 'invalid_input',
    received: [],
  },
  {
    name: 'asks only once about a risky button that can only be clicked with the pointer',
    elements: [button('Delete', { needsPointer: true })],
    act: click({ ref: 0 }),
    gets: '"Delete"을(를) 클릭했다.',
    received: ['click Delete'],
    asked: ['Delete'],
  },
  {
    name: 'does not press a risky button if the user refuses',
    elements: [button('Delete')],
    answer: () => 'deny',
    act: click({ ref: 0 }),
    gets: 'approval_denied',
    received: [],
    asked: ['Delete'],
  },
  {
    name: 'reports that the user has stopped the run instead of answering a question',
    elements: [button('Delete')],
    answer: ({ run }) => {
      run.session.stop('user_stop');
      return 'deny';
    },
    act: click({ ref: 0 }),
    gets: 'run_stopped',
    received: [],
    asked: ['Delete'],
  },
  {
    name: 'returns to its application if the user has switched to another one to answer a question',
    elements: [button('Delete')],
    answer: (scene) => {
      leave(scene);
      return 'allow';
    },
    act: click({ ref: 0 }),
    gets: '"Delete"을(를) 눌렀다.',
    received: ['press Delete'],
    asked: ['Delete'],
  },
  {
    name: 'asks nothing where everything is allowed',
    mode: 'allow_all',
    elements: [button('Delete')],
    act: click({ ref: 0 }),
    gets: '"Delete"을(를) 눌렀다.',
    received: ['press Delete'],
  },
  {
    name: 'does not press a button whose name has changed since the last look',
    elements: [button('Next')],
    before: renameFirst('Pay'),
    act: click({ ref: 0 }),
    gets: 'stale_ref',
    received: [],
  },
  {
    name: 'asks again if another button has appeared during the question',
    elements: [button('Delete')],
    answer: (scene) => {
      renameFirst('Pay')(scene);
      return scene.run.questions.length === 1 ? 'allow' : 'deny';
    },
    act: click({ x: 120, y: 120 }),
    gets: 'approval_denied',
    received: [],
    asked: ['Delete', 'Pay'],
  },
  {
    name: 'does not click with the pointer on a button whose name has changed since the last look',
    elements: [button('Next')],
    before: renameFirst('Back'),
    act: click({ ref: 0, modifiers: ['shift'] }),
    gets: 'stale_ref',
    received: [],
  },
  {
    name: 'presses the right element even if its place in the list has changed',
    elements: [button('Next')],
    before: ({ notes }) => notes.windows[0]?.elements.unshift(button('Pay')),
    act: click({ ref: 0 }),
    gets: '"Next"을(를) 눌렀다.',
    received: ['press Next'],
  },
  {
    name: 'reopens a menu that was closed by answering a question',
    elements: [menuItem('File', { opensMenu: true }), menuItem('Delete')],
    before: ({ notes }) => {
      const elements = notes.windows[0]?.elements ?? [];
      const [file, item] = elements;
      if (file && item) file.onPress = () => void elements.push(item);
    },
    answer: ({ notes }) => {
      notes.windows[0]?.elements.pop();
      return 'allow';
    },
    act: click({ ref: 1 }),
    gets: '"Delete"을(를) 눌렀다.',
    received: ['press File', 'press Delete'],
    asked: ['Delete'],
  },
  {
    name: 'does not click on an element that has replaced the allowed one',
    elements: [button('Delete')],
    answer: (scene) => {
      renameFirst('Next')(scene);
      return 'allow';
    },
    act: click({ x: 120, y: 120 }),
    gets: 'stale_ref',
    received: [],
    asked: ['Delete'],
  },
  ...[
    button('Confirm'),
    { ...button('Send'), role: 'AXUnknown' },
    menuItem('Empty bin'),
    drawn('Delete'),
  ].map(
    (element): Case => ({
      name: `asks before it clicks on ${element.role || 'a drawn text'} "${element.title}"`,
      elements: [element],
      answer: () => 'deny',
      act: click({ x: 120, y: 120 }),
      gets: 'approval_denied',
      received: [],
      asked: [element.title ?? ''],
    }),
  ),
  ...[
    row('Mina: have you seen the new delete button?'),
    menuItem('Send', { opensMenu: true }),
    field('Pay to'),
    drawn('Next'),
  ].map(
    (element): Case => ({
      name: `clicks on ${element.role || 'a drawn text'} "${element.title}" without asking`,
      elements: [element],
      act: click({ x: 120, y: 120 }),
      gets: '좌표 (120,120)을(를) 클릭했다.',
      received: [`click ${element.title}`],
    }),
  ),
  ...[button(''), drawn(''), { ...button(''), role: 'AXUnknown' }].map(
    (element): Case => ({
      name: `asks before it clicks on ${element.role || 'a drawn picture'} without a name`,
      elements: [element],
      answer: () => 'deny',
      act: click({ x: 120, y: 120 }),
      gets: 'approval_denied',
      received: [],
      asked: ['computerUse:overlay.unnamed'],
    }),
  ),
  {
    name: 'asks before a click if no picture can be taken',
    elements: [drawn('Next')],
    before: async ({ run }) => {
      const failure = new HelperError('failed', 'no picture');
      vi.spyOn(await run.context.driver(), 'capture').mockRejectedValue(failure);
    },
    answer: () => 'deny',
    act: click({ x: 120, y: 120 }),
    gets: 'approval_denied',
    received: [],
    asked: ['computerUse:overlay.unnamed'],
  },
  {
    name: 'reads what is drawn on a button that the application gives no name',
    elements: [button(''), { ...drawn('Send'), box: [0, 0, 80, 20] }],
    before: ({ notes }) => {
      const [described, text] = notes.windows[0]?.elements ?? [];
      if (described && text) Object.assign(text, { box: described.box });
      notes.windows[0]?.elements.reverse();
    },
    answer: () => 'deny',
    act: click({ ref: 0 }),
    gets: 'approval_denied',
    received: [],
    asked: ['Send'],
  },
  {
    name: 'asks again if something else is drawn there after the answer',
    elements: [drawn('Show')],
    answer: (scene) => {
      renameFirst('Pay')(scene);
      return scene.run.questions.length === 1 ? 'allow' : 'deny';
    },
    act: click({ x: 120, y: 120 }),
    gets: 'approval_denied',
    received: [],
    asked: ['Show', 'Pay'],
  },
  {
    name: 'asks about what a control has become when the pointer came over it',
    elements: [button('Next')],
    before: (scene) => {
      const [next] = scene.notes.windows[0]?.elements ?? [];
      if (next) next.onHover = () => renameFirst('Pay')(scene);
    },
    answer: () => 'deny',
    act: click({ x: 120, y: 120 }),
    gets: 'approval_denied',
    received: [],
    asked: ['Pay'],
  },
  {
    name: 'asks before a double click opens what a click only chooses',
    // A character in it reverses what follows, so that it would look like "invoice exe.pdf".
    elements: [row('invoice \u202efdp.exe')],
    answer: () => 'deny',
    act: click({ x: 120, y: 120, double: true }),
    gets: 'approval_denied',
    received: [],
    asked: ['invoice fdp.exe'],
  },
  {
    name: 'does not use the Apple menu',
    elements: [{ role: 'AXMenuItem', title: 'Restart…', menuIndex: 0, box: [0, 0, 80, 20] }],
    act: click({ ref: 0 }),
    gets: 'blocked/apple_menu',
    received: [],
  },
  {
    name: 'does not use the menu that leads to other applications',
    elements: [menuItem('Services')],
    act: click({ ref: 0 }),
    gets: 'blocked/services_menu',
    received: [],
  },
  {
    name: 'does not click on what another application shows inside the window',
    before: async ({ run }) => {
      vi.spyOn(await run.context.driver(), 'elementAt').mockResolvedValue({ pid: 1, chain: [] });
    },
    act: click({ x: 120, y: 120 }),
    gets: 'blocked/not_granted_app',
    received: [],
  },
  {
    name: 'does not click on the desktop',
    act: click({ x: 900, y: 900 }),
    gets: 'blocked/outside_app',
    received: [],
  },
  {
    name: 'does not click into another application that floats over everything',
    elements: [button('Next')],
    before: float([600, 600, 50, 50]),
    act: click({ x: 610, y: 610 }),
    gets: 'blocked/not_granted_app',
    received: [],
  },
];

const texts: Case[] = [
  {
    name: 'types into the field that it clicks first',
    elements: [field('Name')],
    act: type('Mina', { ref: 0 }),
    gets: typed('Mina'),
    received: ['click Name', 'type Mina'],
  },
  {
    name: 'reports that the content of a field has not changed',
    elements: [field('Name')],
    before: ({ notes }) => {
      const [name] = notes.windows[0]?.elements ?? [];
      if (name) Object.defineProperty(name, 'value', { get: () => 'Mina', set: () => {} });
    },
    act: type('Mina', { ref: 0 }),
    gets: typed('Mina'),
    received: ['click Name', 'type Mina'],
    told: '입력 칸 글자 수가 바뀌지 않았다',
  },
  {
    name: 'does not type into a password field',
    elements: [passwordField()],
    before: focusOn(0),
    act: type('secret'),
    gets: 'blocked/password_field',
    received: [],
  },
  {
    name: 'does not press a letter in a password field',
    elements: [passwordField()],
    before: focusOn(0),
    act: key('shift+a'),
    gets: 'blocked/password_field',
    received: [],
  },
  {
    name: 'does not press the space key in a password field',
    elements: [passwordField()],
    before: focusOn(0),
    act: key('space'),
    gets: 'blocked/password_field',
    received: [],
  },
  {
    name: 'stops typing if a tab leads into a password field',
    elements: [field('Name'), passwordField()],
    act: type('mina\tsecret', { ref: 0 }),
    gets: 'blocked/password_field',
    received: ['click Name', 'type mina', 'key tab'],
  },
  {
    name: 'asks before a line break that would press a risky button',
    elements: [field('Name'), button('Send', { isDefault: true })],
    answer: () => 'deny',
    act: type('Hello\nMina', { ref: 0 }),
    gets: 'approval_denied',
    received: ['click Name', 'type Hello'],
    asked: ['Send'],
  },
  {
    name: 'asks before a blank in the text presses the focused button',
    elements: [field('Name'), button('Send')],
    answer: () => 'deny',
    act: type('\t now', { ref: 0 }),
    gets: 'approval_denied',
    received: ['click Name', 'key tab'],
    asked: ['Send'],
  },
  {
    name: 'succeeds if a line break closes the window',
    elements: [field('Name'), button('OK', { isDefault: true })],
    before: ({ notes }) => {
      const [, ok] = notes.windows[0]?.elements ?? [];
      if (ok) ok.onPress = () => void notes.windows.pop();
    },
    act: type('Mina\n', { ref: 0 }),
    gets: '"Mina⏎"(5자)를 입력했다. 요청한 글과 다르면 고친다.',
    received: ['click Name', 'type Mina', 'key return'],
    asked: ['OK'],
  },
  {
    name: 'asks before it submits with a risky button',
    elements: [field('Name'), button('Send', { isDefault: true })],
    answer: () => 'deny',
    act: type('Hello', { ref: 0, submit: true }),
    gets: 'approval_denied',
    received: ['click Name', 'type Hello'],
    asked: ['Send'],
  },
  {
    name: 'asks before it changes a document',
    elements: [field('Text')],
    before: openDocument('/home/mina/lease.txt'),
    answer: () => 'deny',
    act: type('x', { ref: 0 }),
    gets: 'approval_denied',
    received: ['click Text'],
    asked: ['edit'],
  },
  ...['x', 'ctrl+k'].map(
    (combo): Case => ({
      name: `counts ${combo} as a change of the document`,
      elements: [field('Text')],
      before: (scene) => {
        openDocument('/home/mina/lease.txt')(scene);
        focusOn(0)(scene);
      },
      answer: () => 'deny',
      act: key(combo),
      gets: 'approval_denied',
      received: [],
      asked: ['edit'],
    }),
  ),
  {
    name: 'changes drafts without asking',
    elements: [field('Text')],
    before: openDocument('/home/mina/Autosave Information/Unsaved.txt'),
    act: type('x', { ref: 0 }),
    gets: typed('x'),
    received: ['click Text', 'type x'],
  },
];

const keys: Case[] = [
  {
    name: 'presses a key',
    act: key('cmd+f'),
    gets: 'cmd+f를 눌렀다.',
    received: ['key cmd+f'],
  },
  {
    name: 'asks before a risky combination of keys, in the notation of the keyboard',
    platform: 'windows',
    act: key('Shift + Cmd + S'),
    gets: 'ctrl+shift+s를 눌렀다.',
    received: ['key ctrl+shift+s'],
    asked: ['Ctrl+Shift+S'],
  },
  {
    name: 'asks before Return where it presses a risky button',
    elements: [button("Don't Save", { isDefault: true })],
    answer: () => 'deny',
    act: key('Enter'),
    gets: 'approval_denied',
    received: [],
    asked: ["Don't Save"],
  },
  ...(
    [
      ['windows', 0, key('n'), 'N'],
      ['windows', 0, type('no'), 'computerUse:action.type · "no"'],
      ['windows', 2, key('alt+n'), 'Alt+N'],
      ['mac', 2, key('cmd+d'), '⌘D'],
    ] as const
  ).map(
    ([platform, focused, act, asked]): Case => ({
      name: `asks before ${JSON.stringify(act)} (${platform}), which may press a button by its letter`,
      platform,
      elements: [button('Yes', { isDefault: true }), button("Don't Save"), field('Name')],
      before: focusOn(focused),
      answer: () => 'deny',
      act,
      gets: 'approval_denied',
      received: [],
      asked: [asked],
    }),
  ),
  {
    name: 'asks once before line breaks, which send the text in some applications',
    elements: [field('Message', { role: 'AXTextArea' })],
    act: type('a\nb\nc', { ref: 0 }),
    gets: '"a⏎b⏎c"(5자)를 입력했다. 요청한 글과 다르면 고친다.',
    received: ['click Message', 'type a', 'key return', 'type b', 'key return', 'type c'],
    asked: ['computerUse:action.type · "a⏎b⏎c"'],
  },
  {
    name: 'asks before it enters a formula that may send what is in the cells',
    elements: [field('B2')],
    answer: () => 'deny',
    act: type('=WEBSERVICE(A1)', { ref: 0 }),
    gets: 'approval_denied',
    received: ['click B2'],
    asked: ['computerUse:action.type · "=WEBSERVICE(A1)"'],
  },
  {
    name: 'asks before it types where the application does not say what letters do',
    elements: [drawn('Inbox')],
    before: focusOn(0),
    answer: () => 'deny',
    act: type('#'),
    gets: 'approval_denied',
    received: [],
    asked: ['computerUse:action.type · "#"'],
  },
  ...(
    [
      [key('return'), 'Delete'],
      [key('e'), 'E'],
      [type('e'), 'computerUse:action.type · "e"'],
    ] as const
  ).map(
    ([act, asked]): Case => ({
      name: `asks before ${JSON.stringify(act)} chooses an item of an open menu`,
      elements: [
        field('Text'),
        menuItem('File', { opensMenu: true }),
        menuItem('Delete', { selected: true }),
      ],
      before: openMenu,
      answer: () => 'deny',
      act,
      gets: 'approval_denied',
      received: [],
      asked: [asked],
    }),
  ),
  {
    name: 'does not ask about buttons while it types into a field',
    elements: [button('Yes', { isDefault: true }), button("Don't Save"), field('Name')],
    before: focusOn(2),
    act: key('n'),
    gets: 'n를 눌렀다.',
    received: ['key n'],
  },
  {
    name: 'ticks a check box with the space key without asking',
    elements: [{ role: 'AXCheckBox', title: 'Monthly', box: [0, 0, 80, 20] }],
    before: focusOn(0),
    act: key('space'),
    gets: 'space를 눌렀다.',
    received: ['key space'],
  },
  {
    name: 'asks before a key deletes what is chosen in a list, also in an editor',
    app: 'com.apple.Notes',
    elements: [row('Minutes of the meeting')],
    before: focusOn(0),
    answer: () => 'deny',
    act: key('backspace'),
    gets: 'approval_denied',
    received: [],
    asked: ['⌫'],
  },
  {
    name: 'writes several lines without asking in an editor that does not describe its text',
    app: 'hwp.exe',
    platform: 'windows',
    elements: [drawn('Page 1')],
    before: focusOn(0),
    act: type('a\nb'),
    gets: '"a⏎b"(3자)를 입력했다. 요청한 글과 다르면 고친다.',
    received: ['type a', 'key return', 'type b'],
  },
  {
    name: 'asks before it chooses a risky menu item with the keyboard',
    elements: [{ role: 'AXMenuItem', title: 'Delete', box: [0, 0, 80, 20] }],
    before: focusOn(0),
    answer: () => 'deny',
    act: key('space'),
    gets: 'approval_denied',
    received: [],
    asked: ['Delete'],
  },
  ...(
    [
      ['mac', 'cmd+tab'],
      ['mac', 'win+e'],
      ['mac', 'cmd+#'],
      ['mac', 'fn+f11'],
      ['windows', 'cmd+ctrl+escape'],
      ['windows', 'option+tab'],
      ['windows', 'win+x'],
    ] as const
  ).map(
    ([platform, combo]): Case => ({
      name: `does not press ${combo} (${platform}), which leads elsewhere`,
      platform,
      act: key(combo),
      gets: 'blocked/global_shortcut',
      received: [],
    }),
  ),
  ...(['fn+cmd+s', 'cmd+s'] as const).map(
    (combo): Case => ({
      name: `asks before ${combo}`,
      answer: () => 'deny',
      act: key(combo),
      gets: 'approval_denied',
      received: [],
      asked: ['⌘S'],
    }),
  ),
  {
    name: 'does not paste into a password field, in whatever notation the keys are given',
    elements: [passwordField()],
    before: focusOn(0),
    act: key('fn+cmd+v'),
    gets: 'blocked/password_field',
    received: [],
  },
  ...([key('cmd+option+shift+v'), click({ ref: 1 }), click({ x: 120, y: 150 })] as const).map(
    (act): Case => ({
      name: `does not paste into a password field by ${JSON.stringify(act)}`,
      elements: [passwordField(), menuItem('Paste')],
      before: focusOn(0),
      act,
      gets: 'blocked/password_field',
      received: [],
    }),
  ),
  { name: 'refuses a modifier without a key', act: key('shift'), gets: 'invalid_input', received: [] },
];

const surroundings: Case[] = [
  {
    name: 'scrolls ten steps at most',
    act: ['scroll', { direction: 'up', amount: 50 }],
    gets: 'up 방향으로 10칸 스크롤했다.',
    received: ['scroll'],
  },
  ...([click({ x: 120, y: 120 }), type('x'), key('x'), ['scroll', {}]] satisfies Case['act'][]).map(
    (act): Case => ({
      name: `does not ${act[0]} while the user works in another application`,
      before: leave,
      act,
      gets: 'blocked/not_front',
      received: [],
    }),
  ),
  ...([click({ x: 120, y: 120 }), type('x'), key('x'), ['scroll', {}]] satisfies Case['act'][]).map(
    (act): Case => ({
      name: `does not ${act[0]} once the application isn't granted any more`,
      before: ({ run }) => run.access.endTurn('turn'),
      act,
      gets: 'app_not_granted',
      received: [],
    }),
  ),
  ...([click({ x: 120, y: 120 }), type('x'), key('x'), ['scroll', {}]] satisfies Case['act'][]).map(
    (act): Case => ({
      name: `does not ${act[0]} after the user has stopped the run`,
      before: ({ run }) => run.session.stop('user_stop'),
      act,
      gets: 'run_stopped',
      received: [],
    }),
  ),
  {
    name: 'says that the application is closed',
    before: (scene) => {
      scene.notes.windows = [];
      leave(scene);
    },
    act: key('x'),
    gets: 'failed/target_closed',
    received: [],
  },
  {
    name: 'types into a dialog that another process shows for the application',
    before: ({ run, notes }) => {
      const name = field('File name');
      const dialog = run.desktop.addApp({ id: 'picker.exe', ownerPid: notes.pid }, [name]);
      run.desktop.bringToFront(dialog.pid);
      run.desktop.focus(name);
    },
    act: type('lease.txt'),
    gets: typed('lease.txt'),
    received: ['type lease.txt'],
  },
  {
    name: "moves Torvan's panel out of the way, also after a question",
    elements: [button('Delete')],
    before: (scene) => {
      showPanel(scene);
      Object.assign(scene.run.context.overlay, {
        panelWindowId: () => 7,
        movePanelAwayFrom: () => setTimeout(() => hidePanel(scene), 100),
      });
    },
    answer: (scene) => {
      showPanel(scene);
      return 'allow';
    },
    act: click({ x: 120, y: 120 }),
    gets: '좌표 (120,120)을(를) 클릭했다.',
    received: ['click Delete'],
    asked: ['Delete'],
  },
  {
    name: 'raises the window if one of another application covers it',
    elements: [button('Next')],
    before: (scene) => {
      leave(scene);
      const { run, notes } = scene;
      const window: SimulatedWindow = { id: 1, title: '', layer: 0, box: [600, 600, 50, 50], elements: [] };
      const dialog = run.desktop.addApp({ id: 'picker.exe', ownerPid: notes.pid, windows: [window] });
      run.desktop.bringToFront(dialog.pid);
    },
    act: click({ x: 120, y: 120 }),
    gets: '좌표 (120,120)을(를) 클릭했다.',
    received: ['raise', 'click Next'],
    told: '앞으로 올린 뒤',
  },
  {
    name: 'moves the window if a system warning covers it',
    elements: [button('Next')],
    before: float([100, 100, 100, 100]),
    act: click({ x: 120, y: 120 }),
    gets: '좌표 (120,120)을(를) 클릭했다.',
    received: ['move', 'click Next'],
    told: '겹치지 않는 곳으로 옮긴 뒤',
  },
  {
    name: 'moves the window only once, even if the warning follows it',
    before: ({ run, notes }) => {
      const warning: SimulatedWindow = { id: 1, title: '', layer: 8, box: [0, 0, 0, 0], elements: [] };
      run.desktop.addApp({ id: 'chat.app', windows: [warning] });
      run.desktop.onCommand = () => {
        const [x = 0, y = 0] = notes.windows[0]?.box ?? [];
        warning.box = [x, y, 100, 100];
      };
    },
    act: click({ x: 120, y: 120 }),
    gets: 'blocked/occluded',
    received: ['move'],
    told: '겹치지 않는 곳으로 옮긴 뒤',
  },
];

test.each([...clicks, ...texts, ...keys, ...surroundings])('$name', async (scenario) => {
  const { gets, received, asked = [], told } = scenario;
  const noted = told ? expect.stringContaining(told) : '';
  expect(await play(scenario)).toEqual({ gets, received, asked, told: noted });
});

test('the user is asked once about changes to a document, unless the agent has created it', async () => {
  const editDocumentFrom = async (birthtimeMs: number) => {
    vi.spyOn(userFiles, 'stat').mockResolvedValue({ birthtimeMs } as FileStatus);
    const { asked } = await play({
      elements: [field('Text')],
      before: openDocument('/home/mina/lease.txt'),
      act: type('Dear Mina\nHello', { ref: 0 }),
    });
    return asked;
  };
  const whole = 'computerUse:action.type · "Dear Mina⏎Hello"';
  expect(await editDocumentFrom(Date.now())).toEqual([whole]);
  expect(await editDocumentFrom(Date.now() - 60_000)).toEqual(['edit', whole]);
});

test.each<[ComputerPlatform, string, number]>([
  ['windows', 'Escape', 1],
  ['windows', 'Tab', 0],
  ['mac', 'Escape', 1],
])('on %s, the key %s is sent without the shortcut that stops the run: %i', async (platform, keys, times) => {
  let withoutStopKey: unknown;
  const { received } = await play({
    platform,
    before: ({ run }) => {
      withoutStopKey = vi.spyOn(run.session, 'withoutStopKey');
    },
    act: key(keys),
  });
  expect(received).toEqual([`key ${keys.toLowerCase()}`]);
  expect(withoutStopKey).toHaveBeenCalledTimes(times);
});

test('what needs the tools for Office documents is not done with clicks and keys', async () => {
  const run = new SimulatedRun({ platform: 'windows', mode: 'allow_all' });
  run.context.officeTools = true;
  run.desktop.addApp({ id: 'winword.exe', path: 'C:\\Office\\WINWORD.EXE' }, [
    button('Save', { box: [110, 110, 80, 20] }),
    button('Next', { box: [110, 140, 80, 20] }),
  ]);
  const executor = createScreenExecutor(run.context);
  executor.markTurn('turn');
  await withoutWaiting(executor.look(run.call(), { image: false }));
  const act = ([operation, input]: Case['act']) => withoutWaiting(executor[operation](run.call(), input));

  for (const save of [click({ ref: 0 }), click({ x: 120, y: 120 }), key('ctrl+s')]) {
    await expect(act(save)).rejects.toMatchObject({ extra: { rule: 'office_screen_action' } });
  }
  await act(click({ ref: 1 }));
  executor.holdOffice('turn', 'denied');
  for (const action of [click({ ref: 1 }), type('x'), key('x')]) {
    await expect(act(action)).rejects.toMatchObject({ extra: { rule: 'office_refused' } });
  }
  expect(run.desktop.inputs).toMatchObject([{ label: 'Next' }]);
});
