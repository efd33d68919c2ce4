import type { ComputerPlatform, ComputerUseMode } from '#shared/computer-use/apps.ts';
import { comparableName } from '#shared/documents/names.ts';
import type { KeyCombo } from '../format/key-combos.ts';
import { actionRisk, isCalculator } from './risky-actions.ts';

/**
 * The whole names of buttons and menu items that only show something, move within it, or change the text that is being
 * written. What is missing here only costs a question, so leave out whatever may do more in some application, such as
 * "OK", "Open" or "Close".
 */
const harmlessNames = new Set(
  [
    'next, previous, back, forward, first, last, up, down, left, right, top, bottom, cancel, not now, later, skip',
    'next page, previous page, next month, previous month, next week, previous week, today, home',
    'more, less, show more, show less, see more, see all, show all, view all, details, show details, hide details',
    'expand, collapse, expand all, collapse all, zoom in, zoom out, actual size, fit, full screen, refresh, reload',
    'search, find, find next, find previous, filter, sort, view, help, about, menu, minimize, maximize',
    'new, new document, new file, new note, new window, new tab, select all, copy, paste, cut, undo, redo',
    'bold, italic, underline, strikethrough, align left, align right, align center, center, justify',
    'bullets, numbering, bulleted list, numbered list, increase indent, decrease indent, indent, outdent',
    '다음, 이전, 뒤로, 앞으로, 처음, 마지막, 위로, 아래로, 왼쪽, 오른쪽, 취소, 나중에, 건너뛰기, 다음에',
    '다음 페이지, 이전 페이지, 다음 달, 이전 달, 다음 주, 이전 주, 오늘, 홈',
    '더 보기, 더보기, 간략히, 접기, 펼치기, 모두 접기, 모두 펼치기, 모두 보기, 전체 보기, 자세히, 상세 보기',
    '확대, 축소, 실제 크기, 맞춤, 전체 화면, 새로 고침, 새로고침, 검색, 찾기, 다음 찾기, 이전 찾기, 필터, 정렬',
    '보기, 도움말, 정보, 메뉴, 최소화, 최대화, 새로 만들기, 새 문서, 새 파일, 새 메모, 새 창, 새 탭',
    '모두 선택, 전체 선택, 복사, 붙여넣기, 붙여 넣기, 잘라내기, 실행 취소, 다시 실행',
    '굵게, 기울임꼴, 기울임, 밑줄, 취소선, 왼쪽 맞춤, 오른쪽 맞춤, 가운데 맞춤, 양쪽 맞춤',
    '글머리 기호, 번호 매기기, 들여쓰기, 내어쓰기',
  ].flatMap((names) => names.split(', ')),
);

/** In these, keys write and Return goes to the next line. In others it may send what was written. */
const editors = [
  ...['com.apple.textedit', 'com.apple.notes', 'com.apple.iwork.pages', 'com.apple.iwork.numbers'],
  ...['com.microsoft.word', 'com.microsoft.excel', 'com.hancom.office.hwp', 'org.libreoffice.script'],
  ...[
    'notepad.exe',
    'wordpad.exe',
    'winword.exe',
    'excel.exe',
    'hwp.exe',
    'hcell.exe',
    'onenote.exe',
    'soffice.bin',
  ],
];

const arrows = ['left', 'right', 'up', 'down'];
const movingKeys = [...arrows, 'home', 'end', 'pageup', 'pagedown', 'tab', 'escape'];
const commandKeys = ['left', 'right', 'up', 'home', 'end', 'a', 'c', 'f', 'g', 'n', 'y', 'z', '=', '-', '0'];
const shiftedCommandKeys = ['left', 'right', 'up', 'home', 'end', 'g', 'z', '='];
/** These change the text that is being written. Elsewhere they may act on what is selected. */
const editingKeys = ['backspace', 'delete', 'forwarddelete', 'space'];
/** With "down", Finder opens what is selected. */
const editingCommandKeys = ['down', 'backspace', 'x', 'v', 'b', 'i', 'u'];
/** On macOS they move the cursor or delete a character next to it, with Control. */
const macTextKeys = ['a', 'b', 'd', 'e', 'f', 'h', 'k', 'n', 'p'];

export function isEditor(appId: string): boolean {
  return editors.includes(appId.toLowerCase());
}

/** The name of a button or menu item, and what else the application says about it. */
export interface NamedControl {
  appId: string;
  name: string;
  description?: string;
}

export interface PressedKeys extends KeyCombo {
  platform: ComputerPlatform;
  /** Whether they arrive in a text that can be changed. */
  isInText: boolean;
}

/** Whether the agent has to ask the user first: always, unless the action is known to be harmless. */
export function needsConfirmation(action: NamedControl | PressedKeys, mode: ComputerUseMode): boolean {
  if (mode === 'allow_all') return false;
  return 'name' in action ? !isHarmlessName(action) : !isHarmlessCombo(action);
}

const harmlessFunctions = new Set(
  [
    'SUM SUMIF SUMIFS AVERAGE AVERAGEIF COUNT COUNTA COUNTBLANK COUNTIF COUNTIFS MIN MAX MEDIAN RANK LARGE SMALL',
    'ROUND ROUNDUP ROUNDDOWN INT ABS MOD POWER SQRT PRODUCT SUMPRODUCT IF IFS IFERROR AND OR NOT',
    'VLOOKUP HLOOKUP XLOOKUP LOOKUP INDEX MATCH FILTER SORT UNIQUE ROW COLUMN',
    'LEFT RIGHT MID LEN TRIM UPPER LOWER TEXT VALUE CONCAT CONCATENATE TEXTJOIN SUBSTITUTE FIND SEARCH',
    'DATE YEAR MONTH DAY TODAY NOW WEEKDAY EDATE EOMONTH DATEDIF',
  ].flatMap((names) => names.split(' ')),
);

export interface TypedText {
  text: string;
  platform: ComputerPlatform;
  /** Of the field that it is typed into. */
  role?: string | undefined;
}

/** Whether a text does nothing but stand where it is written. */
export function isHarmlessText({ text, platform, role }: TypedText): boolean {
  // Windows signs in to a server, with a hash of the password, while its name is still being typed into a file dialog.
  const isServer = platform === 'windows' && role !== 'AXTextArea' && /^\s*["']?[\\/]/.test(text);
  return !isServer && !isActingFormula(text);
}

/**
 * Some functions of spreadsheets send what is in the cells to a URL, and links to other files or programs open them.
 */
function isActingFormula(text: string): boolean {
  // Not the dash before an item of a list.
  if (!/^\s*(?:=|[+@-]\S)/.test(text)) return false;
  const functions = text.match(/[\p{L}_][\p{L}\d_.]*(?=\()/gu) ?? [];
  return /[|[]/.test(text) || functions.some((name) => !harmlessFunctions.has(name.toUpperCase()));
}

function isHarmlessName({ appId, name, description = '' }: NamedControl): boolean {
  if (actionRisk({ appId, label: `${name} ${description}` }) !== null) return false;
  // Its buttons only calculate, whatever they are called.
  if (isCalculator(appId)) return true;
  const written = comparableName(name).trim().toLowerCase();
  // The name of a menu item that first opens a dialog ends with dots.
  if (/\p{L}.*(?:…|\.\.\.)$/u.test(written)) return true;
  // "다음(N) >", "&Next", "Copy  Ctrl+C"
  const plain = written
    .replace(/\t.*|\s{2,}.*|(?:ctrl|cmd|shift|alt|[⌘⌃⌥⇧])\S+$/u, '')
    .replace(/\(&?\p{L}\)/u, '')
    .replaceAll(/^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$|&/gu, '');
  return harmlessNames.has(plain) || /^\d+$/.test(plain);
}

function isHarmlessCombo({ combo, key, mods, platform, isInText }: PressedKeys): boolean {
  const isOnlyWith = (...names: string[]) => mods.every((name) => names.includes(name));
  const command = platform === 'mac' ? 'cmd' : 'ctrl';
  if (actionRisk({ combo }) !== null) return false;
  if (isOnlyWith('shift')) return movingKeys.includes(key) || (isInText && editingKeys.includes(key));
  if (key === 'tab') return isOnlyWith('ctrl', 'shift');
  if (isOnlyWith(command, 'shift')) {
    const always = mods.includes('shift') ? shiftedCommandKeys : commandKeys;
    return always.includes(key) || (isInText && editingCommandKeys.includes(key));
  }
  if (!isInText || platform !== 'mac') return false;
  const isByWord = arrows.includes(key) || editingKeys.includes(key);
  return isOnlyWith('option', 'shift') ? isByWord : isOnlyWith('ctrl') && macTextKeys.includes(key);
}
