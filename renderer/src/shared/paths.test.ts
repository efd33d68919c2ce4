import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

type Paths = typeof import('./paths.ts');

/** `[call, arguments, result]` */
type Case = {
  [Name in keyof Paths]: Paths[Name] extends (...args: infer Args) => infer Result
    ? [name: Name, args: Args, result: Result]
    : never;
}[keyof Paths];

const windows: Case[] = [
  ['trimTrailingSeparators', ['C:\\\\'], 'C:\\'],
  ['isAbsolutePath', ['\\\\server\\share'], true],
  ['isAbsolutePath', ['C:work'], false],
  ['joinPath', ['D:\\', 'a', '', '\\b\\'], 'D:\\a\\b'],
  ['baseName', ['C:\\Work\\Docs\\'], 'Docs'],
  ['baseName', ['D:\\'], 'D:\\'],
  ['parentPath', ['C:\\a.txt'], undefined],
  ['parentPath', ['C:\\docs\\a.txt'], 'C:\\docs'],
  ['toProjectRelativePath', ['C:\\Work\\Docs\\a.pdf', 'c:\\work'], 'Docs\\a.pdf'],
  ['toProjectRelativePath', ['D:\\Docs\\a.pdf', 'D:\\'], 'Docs\\a.pdf'],
  ['toProjectRelativePath', ['C:\\Workshop\\a.pdf', 'C:\\Work'], 'C:\\Workshop\\a.pdf'],
  ['resolveInProject', ['Docs\\a.pdf', 'D:\\'], 'D:\\Docs\\a.pdf'],
  ['relativeWithin', ['C:\\Workshop\\a.pdf', 'C:\\Work'], undefined],
  ['relativeWithin', ['d:\\a.pdf', 'D:\\'], 'a.pdf'],
  ['relativeWithin', ['C:\\WORK', 'C:\\Work\\'], ''],
  ['isStrictlyInside', ['C:\\work', 'C:\\Work'], false],
  ['shortenHomePath', ['C:\\Users\\me\\Docs', 'c:\\users\\me'], '~\\Docs'],
  ['ancestorFolderPaths', ['D:\\a\\b\\c.txt', 'D:\\'], ['a', 'a\\b']],
  [
    'pathSegments',
    ['C:\\a\\b'],
    [
      { name: 'a', path: 'C:\\a' },
      { name: 'b', path: 'C:\\a\\b' },
    ],
  ],
];

const elsewhere: Case[] = [
  ['trimTrailingSeparators', ['//'], '/'],
  ['joinPath', ['', '/a/', 'b'], 'a/b'],
  ['joinPath', ['/', 'a'], '/a'],
  ['baseName', ['a.txt'], 'a.txt'],
  ['extensionOf', ['.env'], ''],
  ['extensionOf', ['README'], ''],
  ['extensionOf', ['Report.final.PDF'], 'pdf'],
  ['parentPath', ['/a.txt'], undefined],
  ['parentPath', ['docs/a.txt'], 'docs'],
  ['toProjectRelativePath', ['/Users/A/x', '/users/a'], '/Users/A/x'],
  ['toProjectRelativePath', ['/docs/a.txt', '/'], 'docs/a.txt'],
  ['toProjectRelativePath', [`/${'계약'.normalize('NFD')}/a.txt`, '/계약'], 'a.txt'],
  ['toProjectRelativePath', ['/docs/a.txt', undefined], 'docs/a.txt'],
  ['resolveInProject', ['/elsewhere/a.txt', '/p'], '/elsewhere/a.txt'],
  ['relativeWithin', ['/a', null], '/a'],
  ['shortenHomePath', ['/Users/me2/Docs', '/Users/me'], '/Users/me2/Docs'],
  ['shortenHomePath', ['/Users/me', '/Users/me'], '~'],
  ['shortenHomePath', ['/Users/me', ''], '/Users/me'],
  ['ancestorFolderPaths', ['/p/a/b/c.txt', '/p'], ['a', 'a/b']],
  ['ancestorFolderPaths', ['/p/c.txt', '/p'], []],
  [
    'pathSegments',
    ['/Users/me'],
    [
      { name: 'Users', path: 'Users' },
      { name: 'me', path: 'Users/me' },
    ],
  ],
];

describe.each([
  ['win32', windows],
  ['darwin', elsewhere],
  ['linux', elsewhere],
])('on %s', (platform, cases) => {
  let paths: Paths;
  beforeEach(async () => {
    vi.stubGlobal('platform', platform);
    vi.resetModules();
    paths = await import('./paths.ts');
  });
  afterEach(() => vi.unstubAllGlobals());

  test.each(cases)('%s(%j) is %j', (name, args, result) => {
    expect((paths[name] as (...args: unknown[]) => unknown)(...args)).toEqual(result);
  });
});

test.each([
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', '/'],
  ['Mozilla/5.0 (Windows NT 10.0; Win64; x64)', '\\'],
])('without a word from the application, %s separates with %s', async (userAgent, separator) => {
  vi.stubGlobal('navigator', { userAgent });
  vi.resetModules();
  expect((await import('./paths.ts')).pathSeparator).toBe(separator);
  vi.unstubAllGlobals();
});
