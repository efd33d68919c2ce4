import type { ComputerPlatform } from '#shared/computer-use/apps.ts';

/** Words of a simple command, without their quotes. */
interface Word {
  text: string;
  /** Whether the shell replaces it by names of files, which may look like options. */
  isPattern: boolean;
}

const everyOption = /^/;

/** Commands that only read, with the options that they may have for that. What is missing here only costs a question. */
const readingCommands: Record<ComputerPlatform, ReadonlyMap<string, RegExp>> = {
  mac: new Map([
    ...words(
      'basename cat cd cmp comm cut df dirname du echo grep head id ls md5 nl od ps pwd readlink realpath shasum stat',
      'strings sw_vers tail tr true uname uptime wc which whoami',
    ),
    [
      'find',
      /^-(?:i?name|i?path|type|size|[mac](?:time|min)|newer|empty|(?:max|min)depth|not|[ao]|print0?|\d+[a-zA-Z]?)$/,
    ],
    ['sort', /^-(?:[bdfgnru]+|k[\d,.]+)$/],
  ]),
  windows: new Map([
    ...words(
      'get-childitem gci dir ls get-content gc cat type get-item gi get-location gl pwd get-process gps ps',
      'get-date get-filehash get-service get-volume test-path resolve-path select-string sls select-object select',
      'sort-object sort measure-object measure format-table ft format-list fl out-string whoami hostname',
    ),
  ]),
};

/**
 * The parts of a command: separators, harmless redirections, and words. Everything else that a shell understands, such
 * as escapes, variables, braces and further redirections, matches nothing. PowerShell also takes curly quotes for
 * straight ones.
 */
const parts: Record<ComputerPlatform, RegExp> = {
  mac: /[ \t]*(?:(?<end>\|\|?|&&|;|\n)|(?:2>&1|[12]?>[ \t]*\/dev\/null)(?=[\s;|]|$)|(?<word>(?:[\p{L}\p{N}_./:@%+,~*?-]|'[^']*'|"[^"$`\\]*")+))/uy,
  windows:
    /[ \t]*(?:(?<end>\||;|\r?\n)|2>&1(?=[\s;|]|$)|(?<word>(?:[\p{L}\p{N}_./\\:+,~*?-]|'[^'‘’‚‛]*'|"[^"“”„$`]*")+))/uy,
};

/** Whether all that the command does is known to be reading. */
export function readsOnly(platform: ComputerPlatform, command: string): boolean {
  const commands = split(platform, command.trim());
  return commands?.every((simple) => isReading(platform, simple)) ?? false;
}

function isReading(platform: ComputerPlatform, [program, ...rest]: Word[]): boolean {
  if (!program) return true;
  const name = platform === 'windows' ? program.text.toLowerCase() : program.text;
  const options = program.isPattern ? undefined : readingCommands[platform].get(name);
  if (!options) return false;
  // Windows signs in with the user's name and password hash wherever such a path leads.
  if (platform === 'windows') return !rest.some(({ text }) => /[\\/]{2}/.test(text));
  const isFree = options === everyOption;
  return (
    isFree || rest.every(({ text, isPattern }) => !isPattern && (!text.startsWith('-') || options.test(text)))
  );
}

/** Undefined if there is more in it than simple commands. */
function split(platform: ComputerPlatform, command: string): Word[][] | undefined {
  const commands: Word[][] = [[]];
  const part = new RegExp(parts[platform]);
  while (part.lastIndex < command.length) {
    const found = part.exec(command)?.groups;
    if (!found) return undefined;
    const { end, word } = found;
    if (end) commands.push([]);
    else if (word) commands.at(-1)?.push(toWord(word));
  }
  return commands;
}

function toWord(written: string): Word {
  const quoted = /'([^']*)'|"([^"]*)"/g;
  return { text: written.replace(quoted, '$1$2'), isPattern: /[*?]/.test(written.replace(quoted, '')) };
}

function words(...lists: string[]): [string, RegExp][] {
  return lists.flatMap((list) => list.split(' ')).map((name) => [name, everyOption]);
}
