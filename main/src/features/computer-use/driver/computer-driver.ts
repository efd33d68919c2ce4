import type { ComputerPlatform } from '#shared/computer-use/apps.ts';

/** A rectangle on the desktop, which extends over all displays, in device-independent pixels. */
export type Box = readonly [x: number, y: number, width: number, height: number];
export type Point = readonly [x: number, y: number];

export interface HelperApp {
  pid: number;
  /** The bundle identifier on macOS, the file name of the executable on Windows. */
  id: string;
  name: string;
  path: string;
  active: boolean;
  /** The application that this process works for, such as the one behind a file dialog. */
  ownerPid?: number;
}

export interface HelperInstalledApp {
  id: string;
  name: string;
  /** Often the name in another language. */
  altName: string;
  path: string;
}

export interface HelperWindow {
  /** For Electron's windows, the number in `getMediaSourceId()`. */
  id: number;
  pid: number;
  owner: string;
  title: string;
  /** 0 for ordinary windows, less for the desktop, more for windows that always stay on top. */
  layer: number;
  box: Box;
}

/** Roles have the names of macOS on all platforms. */
export interface HelperElement {
  /** Its index in the helper's list, for `press` and `readText`. */
  i: number;
  role: string;
  title: string;
  desc: string;
  box: Box;
  subrole?: string;
  /** Only a part of the value if `truncated` is set. */
  value?: string;
  valueLength?: number;
  valueStart?: number;
  truncated?: true;
  placeholder?: string;
  disabled?: true;
  focused?: true;
  selected?: true;
  /** The index of its menu in the menu bar. */
  menuIndex?: number;
  /** A menu item that only opens a menu. */
  opensMenu?: true;
}

export interface ElementHit {
  /** 0 if there is no element. */
  pid: number;
  /** The element at the point, followed by its parents. */
  chain: Pick<HelperElement, 'role' | 'title' | 'desc' | 'opensMenu'>[];
  /** The process whose window shows the element, if that belongs to another process. */
  frameOf?: number;
  menuIndex?: number;
}

export interface FocusInfo {
  pid: number;
  defaultButtons: string[];
  elementPid?: number;
  role?: string;
  title?: string;
  valueLength?: number;
  editable: boolean;
  /** A field for passwords. */
  secure?: true;
  window?: string;
  /** The path of the document in the window. */
  document?: string;
  /** Whether the focus is on the file name field of a dialog, and the folder that this dialog shows. */
  fileNameField?: true;
  dialogFolder?: string;
}

export interface OcrLine {
  text: string;
  /** From 0 to 1. */
  conf: number;
  /** In fractions of the captured display. */
  box: Box;
}

export interface CaptureRequest {
  displayId: number;
  /** Applications whose windows are shown; everything else is grey. */
  include: string[];
  width: number;
  height: number;
  ocr: boolean;
  /** In physical pixels, on Windows only. */
  displayBox?: Box;
}

export interface CaptureResult {
  png: Buffer;
  width: number;
  height: number;
  ocr?: OcrLine[];
}

/** Seconds since the user's last key press, click and pointer movement. The helper's input doesn't count. */
export interface IdleTimes {
  key: number;
  press: number;
  move: number;
}

export interface ClickOptions {
  button: 'left' | 'right';
  count: 1 | 2;
  mods: readonly string[];
  /** Fails unless this process is in front. */
  front: number;
}

/** Reads and controls the desktop through the helper program. Every operation may fail with a `HelperError`. */
export interface ComputerDriver {
  readonly platform: ComputerPlatform;
  permissions(): Promise<{ accessibility: boolean; screen: boolean }>;
  runningApps(): Promise<HelperApp[]>;
  installedApps(): Promise<HelperInstalledApp[]>;
  /** A data URL, or null if there is no icon. */
  appIcon(path: string, size: number): Promise<string | null>;
  frontApp(): Promise<HelperApp | null>;
  /** The process that was in front before the current one, or 0. */
  previousFrontPid(): Promise<number>;
  /** All visible windows, front to back. */
  windows(): Promise<HelperWindow[]>;
  windowAt(x: number, y: number, exclude: readonly number[]): Promise<HelperWindow | null>;
  elementAt(x: number, y: number): Promise<ElementHit>;
  focus(pid: number): Promise<FocusInfo>;
  capture(request: CaptureRequest): Promise<CaptureResult>;
  /** With `store` the helper remembers the list for `press` and `readText`. */
  elements(
    pid: number,
    options: { max: number; maxValue: number; store: boolean },
  ): Promise<{ elements: HelperElement[]; cut: boolean }>;
  readText(
    index: number,
    start: number,
    length: number,
  ): Promise<{ text: string; start: number; valueLength: number }>;
  press(index: number, pid: number): Promise<boolean>;
  click(x: number, y: number, options: ClickOptions): Promise<void>;
  drag(from: Point, to: Point): Promise<void>;
  /** Types into the focused element. Fails unless the process is in front. */
  type(text: string, pid: number): Promise<void>;
  /** False if the key is unknown. */
  key(key: string, mods: readonly string[], pid: number): Promise<boolean>;
  /** A positive `dy` scrolls up, a positive `dx` to the left. */
  scroll(x: number, y: number, dy: number, dx: number, front: number): Promise<void>;
  cursor(): Promise<{ x: number; y: number }>;
  idle(): Promise<IdleTimes>;
  activate(pid: number): Promise<boolean>;
  /** Returns the process, or 0. */
  launch(id: string): Promise<number>;
  /** `index` refers to the ordinary windows of the process, front to back. */
  raise(pid: number, index: number): Promise<boolean>;
  moveWindow(pid: number, index: number, x: number, y: number): Promise<boolean>;
  office(request: Record<string, unknown>): Promise<Record<string, unknown>>;
  /** The next call starts the helper program again. */
  close(): Promise<void>;
}

/** Starts the helper program when it is first needed. */
export type GetDriver = () => Promise<ComputerDriver>;

/**
 * A request that failed. "helper_missing" means that there is no helper to start, and the bridge itself gives "timeout"
 * and "helper_exited". Further codes come from the helper, such as "no_window", "not_front", "stale_element",
 * "elevated_app" and "screen_unavailable".
 */
export class HelperError extends Error {
  readonly code: string;

  constructor(code: string, message: string) {
    super(message);
    this.name = 'HelperError';
    this.code = code;
  }
}
