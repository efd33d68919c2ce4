import { readFile, rm } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import type { ComputerPlatform } from '#shared/computer-use/apps.ts';
import type {
  Box,
  ComputerDriver,
  ElementHit,
  FocusInfo,
  HelperApp,
  HelperElement,
  HelperWindow,
  OcrLine,
} from './computer-driver.ts';
import type { HelperAnswer, HelperBridge } from './helper-bridge.ts';

export interface HelperDriverOptions {
  platform: ComputerPlatform;
  bridge: HelperBridge;
  /** A fresh path for each screenshot. */
  tempFile(): string;
}

/** Implements the driver with the commands of the helper program, which `platform/PROTOCOL.md` describes. */
export function createHelperDriver({ platform, bridge, tempFile }: HelperDriverOptions): ComputerDriver {
  const { call } = bridge;
  const isDone = async (cmd: string, args: object) => (await call(cmd, args)).ok === true;
  const run = async (cmd: string, args: object, timeoutMs?: number) => {
    await call(cmd, args, timeoutMs);
  };
  return {
    platform,
    async permissions() {
      const { ax, screen } = await call('trusted');
      return { accessibility: ax === true, screen: screen === true };
    },
    runningApps: async () => records((await call('apps')).apps).map((app) => toApp(platform, app)),
    async installedApps() {
      const { apps } = await call('installed', {}, 60_000);
      return records(apps).map((app) => ({
        id: appId(platform, app),
        name: text(app.name),
        altName: text(app.alt_name),
        path: text(app.path),
      }));
    },
    async appIcon(path, size) {
      try {
        const { png } = await call('icon', { path, size }, 5_000);
        return png ? `data:image/png;base64,${png}` : null;
      } catch {
        return null;
      }
    },
    async frontApp() {
      const app = toApp(platform, await call('front'));
      return app.pid ? app : null;
    },
    previousFrontPid: async () => number((await call('previous_front')).pid),
    windows: async () => records((await call('windows')).windows).map(toWindow),
    async windowAt(x, y, exclude) {
      const { window } = await call('window_at', { x, y, exclude });
      return window ? toWindow(window as HelperAnswer) : null;
    },
    elementAt: async (x, y) => toElementHit(await call('ax_at', { x, y })),
    focus: async (pid) => toFocusInfo(await call('focus', { pid })),
    async capture({ displayId, include, width, height, ocr, displayBox }) {
      const out = tempFile();
      const request = { display_id: displayId, display_box: displayBox, include, width, height, out, ocr };
      const answer = await call('capture', { ...request, menu_bar: true }, 30_000);
      try {
        return {
          png: await readFile(out),
          width: number(answer.w),
          height: number(answer.h),
          ...(answer.ocr ? { ocr: answer.ocr as OcrLine[] } : {}),
        };
      } finally {
        await rm(out, { force: true }).catch(() => {});
      }
    },
    async elements(pid, { max, maxValue, store }) {
      const { elements, cut } = await call('ax', { pid, max, max_value: maxValue, store });
      return { elements: records(elements).map(mapAxElement), cut: cut === true };
    },
    async readText(index, start, length) {
      const answer = await call('read_text', { index, start, length });
      return {
        text: text(answer.text),
        start: number(answer.start),
        valueLength: number(answer.value_len),
      };
    },
    press: (index, pid) => isDone('press', { index, pid }),
    click: (x, y, { button, count, mods, front }) => run('click', { x, y, button, count, mods, front }),
    drag: ([x, y], [x2, y2]) => run('drag', { x, y, x2, y2 }),
    type: (typed, pid) => run('type', { text: typed, pid }, Math.max(60_000, 40 * typed.length + 10_000)),
    key: (key, mods, pid) => isDone('key', { key, mods, pid }),
    scroll: (x, y, dy, dx, front) => run('scroll', { x, y, dy, dx, front }),
    async cursor() {
      const { x, y } = await call('cursor');
      return { x: number(x), y: number(y) };
    },
    async idle() {
      const { key, press, move } = await call('idle', {}, 3_000);
      return { key: number(key), press: number(press), move: number(move) };
    },
    activate: (pid) => isDone('activate', { pid }),
    launch: async (id) => number((await call('launch', { bundle_id: id }, 30_000)).pid),
    raise: (pid, index) => isDone('raise', { pid, index }),
    moveWindow: (pid, index, x, y) => isDone('move', { pid, index, x, y }),
    async office(request) {
      const { id: _, ...answer } = await call('office', request, 90_000);
      return answer;
    },
    close: () => bridge.close(),
  };
}

/** On Windows, the same program may be listed as `notepad.exe` and run as `Notepad.exe`. */
function appId(platform: ComputerPlatform, app: HelperAnswer): string {
  const id = text(app.bundle_id);
  return platform === 'windows' ? id.toLowerCase() : id;
}

function toApp(platform: ComputerPlatform, app: HelperAnswer): HelperApp {
  return {
    pid: number(app.pid),
    id: appId(platform, app),
    name: text(app.name),
    path: text(app.path),
    active: app.active === true,
    ...(number(app.owner_pid) && { ownerPid: number(app.owner_pid) }),
  };
}

function toWindow(window: HelperAnswer): HelperWindow {
  return {
    id: number(window.id),
    pid: number(window.pid),
    owner: text(window.owner),
    title: text(window.title),
    layer: number(window.layer),
    box: window.box as Box,
  };
}

function mapAxElement(element: HelperAnswer): HelperElement {
  return {
    i: number(element.i),
    role: text(element.role),
    title: text(element.title),
    desc: text(element.desc),
    box: element.box as Box,
    ...given('subrole', element.subrole, text),
    ...given('value', element.value, text),
    ...given('valueLength', element.value_len, number),
    ...given('valueStart', element.value_start, number),
    ...flag('truncated', element.truncated),
    ...given('placeholder', element.placeholder, text),
    ...flag('disabled', element.disabled),
    ...flag('focused', element.focused),
    ...flag('selected', element.selected),
    ...given('menuIndex', element.menu_index, number),
    ...flag('opensMenu', element.opens_menu),
  };
}

function toElementHit(hit: HelperAnswer): ElementHit {
  return {
    pid: number(hit.pid),
    chain: records(hit.chain).map(({ role, title, desc, opens_menu }) => ({
      role: text(role),
      title: text(title),
      desc: text(desc),
      ...flag('opensMenu', opens_menu),
    })),
    ...(number(hit.frame_of) && { frameOf: number(hit.frame_of) }),
    ...given('menuIndex', hit.menu_index, number),
  };
}

function toFocusInfo(focus: HelperAnswer): FocusInfo {
  const document = pathOf(text(focus.document));
  return {
    pid: number(focus.pid),
    defaultButtons: Array.isArray(focus.default_buttons) ? focus.default_buttons.map(text) : [],
    ...given('elementPid', focus.element_pid, number),
    ...given('role', focus.role, text),
    ...given('title', focus.title, text),
    ...given('valueLength', focus.value_len, number),
    editable: focus.editable === true,
    ...flag('secure', focus.secure),
    ...given('window', focus.window, text),
    ...(document && { document }),
    ...flag('fileNameField', focus.file_name_field),
    ...(focus.dialog_folder ? { dialogFolder: text(focus.dialog_folder) } : {}),
  };
}

function pathOf(url: string): string | undefined {
  if (!url.startsWith('file://')) return undefined;
  try {
    return fileURLToPath(url);
  } catch {
    return url.slice('file://'.length);
  }
}

const number = (value: unknown): number => Number(value) || 0;
const text = (value: unknown): string => String(value ?? '');
const records = (value: unknown): HelperAnswer[] => (Array.isArray(value) ? value : []);

/** An object with this property, or an empty one if the helper has sent no value. */
function given<Name extends string, Value>(name: Name, value: unknown, read: (value: unknown) => Value) {
  return (value === undefined || value === null ? {} : { [name]: read(value) }) as { [name in Name]?: Value };
}

function flag<Name extends string>(name: Name, value: unknown) {
  return (value === true ? { [name]: true } : {}) as { [name in Name]?: true };
}
