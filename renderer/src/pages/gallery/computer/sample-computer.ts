/*
 * Supplies sample data for computer control and a bridge that answers with it. The address is read
 * once, as the module loads: it sets the language of all texts and which card waits for an answer,
 * and that card in turn decides how many steps the chat shows. `publishSampleComputer` then places
 * the bridge on `window.torvan` and must be called before anything on the page uses it.
 */
import type { ComputerApprovalCard } from '#shared/computer-use/approval-cards.ts';
import type { InstalledApp, PermissionStatus } from '#shared/computer-use/apps.ts';
import type { PublishedRunState } from '#shared/computer-use/run-state.ts';
import type { PageBridge } from '#shared/ipc/types.ts';

const query = new URLSearchParams(location.search);
const isKorean = query.get('language') === 'ko';
/**
 * Anything but `language=ko` gives English.
 */
const say = (korean: string, english: string) => (isKorean ? korean : english);

const stock = say('재고 관리', 'Warehouse Stock');
const mail = say('메일', 'Mail');

/**
 * Shared by all states and cards. The chat and the status lines of the page use the same
 * conversation id '1', so the two must change together.
 */
const run = { turnId: 'turn', conversationId: '1' };
const step = say('입력 · 120', 'Type · 120');
const loginReason = say('재고 앱이 암호를 물어요', 'The stock app asks for a password');

/** Every state that the status line above the composer can show. */
export const states: readonly PublishedRunState[] = [
  { ...run, status: 'running', app: stock, step },
  { ...run, status: 'running', app: stock, step: null },
  { ...run, status: 'running', app: stock, step: null, recheck: true },
  { ...run, status: 'paused', reason: 'user_input' },
  { ...run, status: 'paused', reason: 'hold' },
  { ...run, status: 'paused', reason: 'login', login: { reason: loginReason, detected: false } },
  { ...run, status: 'paused', reason: 'login', login: { reason: '', detected: true } },
  { ...run, status: 'done' },
  { ...run, status: 'stopped', reason: 'user_stop' },
];

const reason = say('새 최소 주문량 입력하기', 'Enter the new minimum orders and tell the supplier');
/**
 * Fills in the fields that a card needs, with `more` last so that it wins. The id is still lacking
 * and is added once the list is complete.
 */
const card = (kind: ComputerApprovalCard['kind'], more: Partial<ComputerApprovalCard> = {}) => ({
  ...run,
  kind,
  apps: [],
  reason: '',
  inAllowList: false,
  createdAt: 0,
  ...more,
});
const book = say('6월 재고 조사.xlsx', 'Stock count, June 2025.xlsx');

/**
 * Four cards have the kind 'confirm', so the ids come from the position, `card-0` to `card-6`, and
 * not from the kind.
 */
export const cards: readonly ComputerApprovalCard[] = [
  card('start', { apps: [stock, mail], reason }),
  card('permission'),
  card('enable', { reason }),
  card('confirm', { confirm: { what: 'app', label: mail }, reason }),
  card('confirm', { confirm: { what: 'action', label: say('보내기', 'Send') } }),
  card('confirm', { confirm: { what: 'key', label: '⌘ S' } }),
  card('confirm', { confirm: { what: 'edit', label: book } }),
].map((each, index) => ({ ...each, id: `card-${index}` }));

export const question = say(
  '가격표의 새 최소 주문량을 재고 관리에 입력해 줘.',
  'Enter the new minimum orders from the price list in Warehouse Stock.',
);
/**
 * The tool names double as ids in `activities`, so none may occur twice.
 */
const steps = [
  ['query_spreadsheet', say('2025 가격표.xlsx', 'UK price list 2025.xlsx')],
  ['computer_request_apps', stock],
  ['computer_ax_tree', stock],
  ['computer_click', say('카본 필터', 'Carbon filter')],
  ['computer_type', say('최소 주문량', 'Minimum order')],
] as const;
/**
 * Takes the first card of the kind: `card=confirm` finds `card-3`, the one about an app. A missing
 * or unknown kind leaves it undefined.
 */
const cardAsked = cards.find(({ kind }) => kind === query.get('card'));
/** The last one is still running. */
export const activities = steps
  .slice(0, cardAsked ? 2 : undefined)
  .map(([tool, detail], index, { length }) => ({
    id: tool,
    tool,
    detail,
    status: index === length - 1 ? ('running' as const) : ('completed' as const),
  }));

/**
 * Matched to `apps` by position: Mail is at index 4 and gets `#2f6fd0`. An app put in between
 * shifts the colours of those after it.
 */
const colours = ['#3c7d5c', '#2b8a4f', '#3a3c42', '#c4483c', '#2f6fd0', '#b98a17'];
/**
 * Id and path are derived from the name, so a second call with the same name makes an app with the
 * same id. The allowed apps in the settings match the list that way.
 */
const app = (name: string, more: Partial<InstalledApp> = {}): InstalledApp => ({
  id: `example.${name}`,
  name,
  path: `/Applications/${name}.app`,
  running: false,
  blockReason: null,
  ...more,
});
const apps: readonly InstalledApp[] = [
  app(stock, { running: true }),
  app(say('스프레드시트', 'Spreadsheet'), { running: true }),
  app(say('터미널', 'Terminal'), { running: true, blockReason: 'terminal' }),
  app(say('캘린더', 'Calendar')),
  app(mail),
  app(say('메모', 'Notes')),
  app(say('아이콘 없는 앱', 'Without an icon'), { path: '' }),
];

const onWindows: PermissionStatus = {
  platform: 'windows',
  osSupported: true,
  accessibility: true,
  screen: true,
};
/**
 * Any other `system`, or none, is answered with `onWindows`.
 */
const permissions: Record<string, PermissionStatus> = {
  mac: { platform: 'mac', osSupported: true, accessibility: false, screen: true },
  old: { platform: 'mac', osSupported: false, accessibility: false, screen: false },
};

/**
 * Replaces the bridge by a sample computer. The page's address can set its `system` (`mac`, `old` or else Windows), the
 * `mode`, `apps=none`, `list=loading` or `list=failed`, and the kind of a `card` to be answered.
 */
export function publishSampleComputer(): void {
  const done = async <Data>(data: Data) => ({ ok: true as const, data });
  // Takes the place of the whole namespace, so calls not named here do not exist on this page.
  const computerUse: Partial<PageBridge['computerUse']> = {
    permissionStatus: () => done(permissions[query.get('system') ?? ''] ?? onWindows),
    openPermissionSettings: () => done(undefined),
    decide: () => done(undefined),
    approvals: () => done(cardAsked ? [cardAsked] : []),
    setListener: (event, listener) => {
      const hearState = listener as (state: PublishedRunState) => void;
      // Tells the first state, a running one, as soon as someone subscribes, and nothing after
      // that. With a card asked for it stays silent, and `approvals` hands out the card instead.
      if (event === 'stateChanged' && states[0] && !cardAsked) hearState(states[0]);
      return () => {};
    },
    listInstalledApps: () => {
      // A promise that never settles keeps the list loading for as long as the page is open.
      if (query.get('list') === 'loading') return new Promise(() => {});
      return query.get('list') === 'failed' ? Promise.resolve({ ok: false, error: '' }) : done([...apps]);
    },
    appIcons: (paths) => done(Object.fromEntries(paths.map((path) => [path, iconOf(path)]))),
  };
  const settings: Record<string, unknown> = {
    'computerUse.mode': query.get('mode'),
    'computerUse.allowedApps': query.get('apps') === 'none' ? [] : [app(stock), app(mail)],
  };
  // Taken before the bridge is replaced, so that `config.get` below can pass other keys on to the
  // earlier one and not to itself.
  const { get } = window.torvan.config;
  const config = {
    ...window.torvan.config,
    // `in` asks whether the key is there, not whether it has a value. Without `mode` in the
    // address the answer is therefore null and does not come from the earlier `get`.
    get: (key: string) => (key in settings ? done(settings[key]) : get(key as never)),
  };
  Object.assign(window.torvan, { computerUse, config });
}

/**
 * Draws a rounded square with a white dot in the colour of the app and returns it as a data URL.
 */
function iconOf(path: string): string {
  const colour = colours[apps.findIndex((each) => each.path === path)];
  const square = `<rect width="20" height="20" rx="5" fill="${colour}"/><circle cx="10" cy="10" r="4" fill="white"/>`;
  // The encoding is needed for the `#` of the colour, which would otherwise start the fragment of
  // the URL and cut the image short.
  return `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 20">${square}</svg>`)}`;
}
