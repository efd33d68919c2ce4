import { AppError } from '#shared/errors/app-error.ts';

/** The first and last part of the key are in lower case, as git lists them. */
export type Setting = [key: string, value: string];

/** Settings that a repository may have: none of them makes git run a program, write elsewhere or open other files. */
const harmless = [
  /^core\.(repositoryformatversion|bare|filemode|ignorecase|precomposeunicode|symlinks|longpaths)$/,
  /^core\.(autocrlf|eol|safecrlf|checkroundtripencoding|sparsecheckout|sparsecheckoutcone|sharedrepository)$/,
  /^(user|author|committer)\.(name|email)$/,
  /^(user\.signingkey|commit\.gpgsign|gpg\.format)$/,
  /^(index\.sparse|credential\.(.+\.)?username)$/s,
  /^remote\.(pushdefault|.+\.(url|pushurl|fetch|promisor|partialclonefilter))$/s,
  /^branch\..+\.(remote|merge|pushremote)$/s,
];

/**
 * Matches a setting with a path on a server, where Windows would sign in. Addresses of remote repositories are allowed,
 * because git opens them only for a push.
 */
const PATH_ON_SERVER = /^(?!remote\.)[^\n]*\n([\\/]{2}|[\\/]\?\?)/s;

/** How a repository is stored. Git would damage it if one of these was missing, so unknown ones are refused. */
const formats: Record<string, RegExp> = {
  'extensions.noop': /^/,
  'extensions.objectformat': /^(sha1|sha256)$/i,
  'extensions.partialclone': /^/,
  'extensions.preciousobjects': /^/,
  // Other values can name a path elsewhere.
  'extensions.refstorage': /^(files|reftable)$/i,
  'extensions.relativeworktrees': /^/,
  'extensions.submodulepathconfig': /^/,
};

/** The filter of Git LFS, when it is set up for this repository alone. */
const lfs = /^filter\.lfs\.(clean|smudge|process)\ngit-lfs (clean|smudge|filter-process)( -- %f)?$/;

const FILTER = /^(filter\..*)\.(clean|smudge|process)$/s;

/** Parses the output of `git config --list -z`. */
export function parseSettings(output: string): Setting[] {
  const entries = output.split('\0').filter(Boolean);
  return entries.map((entry) => {
    const [key = '', ...lines] = entry.split('\n');
    return [key, lines.length > 0 ? lines.join('\n') : 'true'];
  });
}

/**
 * The settings of a repository that are known to be harmless. Filters are left out. With `storesFiles`, git then
 * refuses files that need one: it would store them unfiltered, and an encrypted file in plain text.
 */
export function harmlessSettings(settings: readonly Setting[], storesFiles: boolean): Setting[] {
  return settings.flatMap(([key, value]): Setting[] => {
    if (key.startsWith('extensions.') && key !== 'extensions.worktreeconfig') {
      if (formats[key]?.test(value)) return [[key, value]];
      const format = `${key}=${value}`;
      throw new AppError({
        code: ['Code', 'RepositoryUnknown'],
        message: 'Unknown repository format',
        format,
      });
    }
    const filter = FILTER.exec(key)?.[1];
    const required: Setting[] = filter ? [[`${filter}.required`, `${storesFiles}`]] : [];
    const setting = `${key}\n${value}`;
    const isHarmless = harmless.some((known) => known.test(key)) && !PATH_ON_SERVER.test(setting);
    return isHarmless || lfs.test(setting) ? [[key, value], ...required] : required;
  });
}

/** Writes settings in the format of git's files. */
export function formatSettings(settings: readonly Setting[]): string {
  const quote = (text: string) => `"${text.replace(/[\\"]/g, '\\$&').replaceAll('\n', '\\n')}"`;
  return settings
    .map(([key, value]) => {
      const [first, last] = [key.indexOf('.'), key.lastIndexOf('.')];
      const subsection = first < last ? ` ${quote(key.slice(first + 1, last))}` : '';
      return `[${key.slice(0, first)}${subsection}]\n\t${key.slice(last + 1)} = ${quote(value)}\n`;
    })
    .join('');
}
