import type { AllowedApp, ComputerPlatform } from '#shared/computer-use/apps.ts';

export type NamedApp = Pick<AllowedApp, 'id' | 'name'>;
export type KnownApp = NamedApp & { path?: string };

/** System programs. The list of installed applications lacks them, but they are blocked, not missing. */
const windowsAppAlias: readonly { names: readonly string[]; app: NamedApp }[] = [
  {
    names: ['파일탐색기', '탐색기', 'fileexplorer', 'windowsexplorer', 'explorer'],
    app: { id: 'explorer.exe', name: '파일 탐색기' },
  },
  { names: ['명령프롬프트', 'commandprompt', 'cmd'], app: { id: 'cmd.exe', name: '명령 프롬프트' } },
  { names: ['제어판', 'controlpanel'], app: { id: 'control.exe', name: '제어판' } },
];

/** These names mean exactly this executable, even if other applications have the word in their names. */
const officeAppAlias: readonly { names: readonly string[]; executable: string }[] = [
  { names: ['word', '워드', 'msword', 'microsoftword', '마이크로소프트워드'], executable: 'winword.exe' },
  { names: ['excel', '엑셀', 'msexcel', 'microsoftexcel', '마이크로소프트엑셀'], executable: 'excel.exe' },
  {
    names: ['powerpoint', '파워포인트', 'ppt', '피피티', 'mspowerpoint', 'microsoftpowerpoint'],
    executable: 'powerpnt.exe',
  },
  { names: ['outlook', '아웃룩', 'msoutlook', 'microsoftoutlook'], executable: 'outlook.exe' },
  { names: ['한글', 'hwp', '아래아한글', '한컴한글', 'hancomhwp'], executable: 'hwp.exe' },
];

/** Removes differences that don't matter when names are compared. */
export function normalizeAppName(name: string): string {
  return name
    .normalize('NFC')
    .toLowerCase()
    .replace(/\.app$/, '')
    .replace(/[\s_\-·.]+/g, '');
}

export function windowsAppOf(name: string): NamedApp | undefined {
  return windowsAppAlias.find(({ names }) => names.includes(normalizeAppName(name)))?.app;
}

/** An application with all its names, to be compared with the name that the agent uses. */
export interface AppCandidate {
  app: KnownApp;
  names: readonly string[];
}

/** Tells applications of one name apart. On Windows several programs also have one identifier. */
export function wholeNameOf(platform: ComputerPlatform, { id, name, path }: KnownApp): string {
  return `${name} (${(platform === 'windows' && path) || id})`;
}

export function isSameName(one: string, other: string): boolean {
  return normalizeAppName(one) === normalizeAppName(other);
}

/** The application with exactly this name, apart from case, blanks and punctuation. */
export function matchAppByName(
  platform: ComputerPlatform,
  candidates: readonly AppCandidate[],
  name: string,
): KnownApp | undefined {
  const key = normalizeAppName(name);
  const executable = platform === 'windows' && officeExecutableOf(key);
  return candidates.find(({ app, names }) =>
    executable
      ? app.id.toLowerCase() === executable
      : [app.id, wholeNameOf(platform, app), ...names].some((called) => normalizeAppName(called) === key),
  )?.app;
}

/** The application whose name contains the given one or is contained in it. Undefined if there are several. */
export function matchAppByPartOfName(
  platform: ComputerPlatform,
  candidates: readonly AppCandidate[],
  name: string,
): KnownApp | undefined {
  const key = normalizeAppName(name);
  if (platform === 'windows' && officeExecutableOf(key)) return undefined;
  const matches = candidates.filter(({ names }) =>
    names
      .map(normalizeAppName)
      .some(
        (called) => called !== '' && (called.includes(key) || (called.length >= 3 && key.includes(called))),
      ),
  );
  return matches.length === 1 ? matches[0]?.app : undefined;
}

function officeExecutableOf(key: string): string | undefined {
  return officeAppAlias.find(({ names }) => names.includes(key))?.executable;
}
