import { AppError } from '#shared/errors/app-error.ts';

/** The key has its section and its last part in lower case, as git lists them. */
export type Setting = [key: string, value: string];

/** What a repository may say: none of it makes git run, write or ask for anything else. */
const harmless = [
  /^core\.(repositoryformatversion|bare|filemode|ignorecase|precomposeunicode|symlinks|longpaths)$/,
  /^core\.(autocrlf|eol|safecrlf|checkroundtripencoding|sparsecheckout|sparsecheckoutcone|sharedrepository)$/,
  /^(user|author|committer)\.(name|email)$/,
  /^(user\.signingkey|commit\.gpgsign|gpg\.format)$/,
  /^(index\.sparse|credential\.(.+\.)?username)$/s,
  /^remote\.(pushdefault|.+\.(url|pushurl|fetch|promisor|partialclonefilter))$/s,
  /^branch\..+\.(remote|merge|pushremote)$/s,
];

/** A path on a server, where Windows would sign in. Only remote repositories may lie there: they are left alone until a push. */
const SERVER = /^(?!remote\.)[^\n]*\n([\\/]{2}|[\\/]\?\?)/s;

/** How a repository is stored. Without one of these git would damage it, so unknown ones are refused. */
const formats: Record<string, RegExp> = {
  'extensions.noop': /^/,
  'extensions.objectformat': /^(sha1|sha256)$/i,
  'extensions.partialclone': /^/,
  'extensions.preciousobjects': /^/,
  // It could name another place.
  'extensions.refstorage': /^(files|reftable)$/i,
  'extensions.relativeworktrees': /^/,
  'extensions.submodulepathconfig': /^/,
};

/** Git's Large File Storage, set up for this repository alone. */
const lfs = /^filter\.lfs\.(clean|smudge|process)\ngit-lfs (clean|smudge|filter-process)( -- %f)?$/;

const FILTER = /^(filter\..*)\.(clean|smudge|process)$/s;

/** Reads `git config --list -z`. */
export function parseSettings(output: string): Setting[] {
  const entries = output.split('\0').filter(Boolean);
  return entries.map((entry) => {
    const [key = '', ...lines] = entry.split('\n');
    return [key, lines.length > 0 ? lines.join('\n') : 'true'];
  });
}

/**
 * The settings of a repository that are known to do no harm.
 *
 * With `storesFiles`, a file fails whose filter is left out: it would be stored unfiltered, an encrypted one in the
 * clear for instance.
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
    const isHarmless = harmless.some((known) => known.test(key)) && !SERVER.test(setting);
    return isHarmless || lfs.test(setting) ? [[key, value], ...required] : required;
  });
}

/** The text of a file of settings. */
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
