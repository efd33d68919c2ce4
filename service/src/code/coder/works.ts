import { posix } from 'node:path';
import type { Round, ToolCall } from '../dialogue.ts';
import { type Wish, wishOf } from './wishes.ts';
import { callTool, callTools, type Situation, type Work } from './work.ts';

type WishOf<Kind extends Wish['kind']> = Extract<Wish, { kind: Kind }>;

export function* listFolder({ texts }: Situation): Work {
  const { text, error } = yield* callTool('read', { path: '.' });
  if (error) return texts.failed(text);
  const names = text.split('\n').slice(1).filter(Boolean);
  if (names.length === 0) return texts.folderIsEmpty;
  const list = texts.folderHolds(names.map((name) => `- \`${name}\``).join('\n'));
  const readme = names.find((name) => /^readme(\.\w+)?$/i.test(name));
  if (!readme) return list;
  const content = yield* callTool('read', { path: readme, limit: 20 });
  const first = linesOf(content.text).find((line) => /^[\p{L}\p{N}]/u.test(line));
  return first ? `${list}\n\n${texts.about(first)}` : list;
}

export function* makeFile(wish: WishOf<'make'>, { texts, canShowPages }: Situation): Work {
  const path = wish.name ?? (wish.isPage ? 'index.html' : 'notes.txt');
  const text = wish.greets ? texts.greeting(wish.greets) : (wish.says ?? '');
  const { text: found } = yield* callTool('glob', { pattern: `${stemOf(path)}*`, hidden: true });
  const taken = new Set(found.split(/[\n\\/]/));
  if (wish.name && taken.has(posix.basename(path))) return texts.fileExists(path);
  const free = freeName(path, taken);
  const content = wish.isPage ? pageOf(text) : `${text}\n`;
  const written = yield* callTool('write', { path: free, content });
  if (written.error) return texts.failed(written.text);
  if (wish.isPage && canShowPages) yield* callTool('shell', { command: `torvan-preview ${free}` });
  return texts.fileMade(free);
}

export function* replaceName({ from, to }: WishOf<'replace'>, { texts, folder }: Situation): Work {
  const search = (pattern: string) => ({ name: 'grep', input: { pattern, literal: true, limit: 1000 } });
  // Where the new name stands already has to be known to take this back.
  const [found] = yield* callTools(search(from), search(to));
  const paths = filesFound(found?.text ?? '', folder);
  if (paths.length === 0) return texts.nameNotFound(from);
  const plan = (status: string) =>
    callTool('todowrite', { todos: paths.map((path) => ({ content: texts.replaceIn(path), status })) });
  if (paths.length > 1) yield* plan('in_progress');
  const edits = yield* callTools(
    ...paths.map((path) => ({
      name: 'edit',
      input: { path, oldString: from, newString: to, replaceAll: true },
    })),
  );
  const failure = edits.find(({ error }) => error);
  if (failure) return texts.failed(failure.text);
  if (paths.length > 1) yield* plan('completed');
  return texts.replaced(from, to, paths.length);
}

/** How projects of different kinds run their tests, by the file that tells the kind. */
const testCommands: [file: string, command: string][] = [
  ['package.json', 'npm test'],
  ['Cargo.toml', 'cargo test'],
  ['go.mod', 'go test ./...'],
  ['pyproject.toml', 'python3 -m pytest -q'],
  ['pytest.ini', 'python3 -m pytest -q'],
];

export function* runTests({ texts }: Situation): Work {
  const names = testCommands.map(([file]) => file);
  const { text: found } = yield* callTool('glob', { pattern: `{${names.join(',')}}` });
  const command = testCommands.find(([file]) => found.includes(file))?.[1];
  if (!command) return texts.noTests;
  const { text, error } = yield* callTool('shell', { command });
  if (error) return texts.failed(text);
  if (!/^Exited with code \d+$/m.test(text)) return texts.testsPassed(command);
  const lines = text.split('\n');
  const telling = lines.filter((line) =>
    /^\s*(not ok|✖|✗|×|--- FAIL|FAIL|FAILED|E\s{2,}|test .* FAILED)/.test(line),
  );
  const shown = (telling.length > 0 ? telling : lines.slice(-10)).slice(0, 10);
  return texts.testsFailed(command, `\`\`\`\n${shown.join('\n')}\n\`\`\``);
}

export function* undo({ texts, earlier, folder }: Situation): Work {
  const rounds = lastChange(earlier);
  const changes = rounds.flatMap(changesOf).reverse();
  if (changes.length === 0) return texts.nothingToUndo;
  const searches = rounds.flatMap(({ calls, results }) =>
    calls.map(({ name, input }, i) => ({ name, input, text: results[i]?.text ?? '' })),
  );
  const stoodBefore = ({ input }: ToolCall) =>
    searches.some(
      ({ name, input: { pattern }, text }) =>
        name === 'grep' &&
        pattern === input.newString &&
        filesFound(text, folder).includes(String(input.path)),
    );
  const [unclear, clear] = [changes.filter(stoodBefore), changes.filter((change) => !stoodBefore(change))];
  const failure = (yield* callTools(...clear.map(inverseOf))).find(({ error }) => error);
  if (failure) return texts.failed(failure.text);
  return [
    clear.length > 0 && texts.undone(pathsOf(clear)),
    unclear.length > 0 && texts.notUndone(pathsOf(unclear)),
  ]
    .filter(Boolean)
    .join('\n\n');
}

/** The latest turn that changed files and that has not been taken back since. */
function lastChange(turns: Situation['earlier']): readonly Round[] {
  let undone = 0;
  for (const { prompt, rounds } of turns.toReversed()) {
    if (wishOf(prompt)?.kind === 'undo') undone++;
    else if (rounds.flatMap(changesOf).length > 0 && undone-- === 0) return rounds;
  }
  return [];
}

function changesOf({ calls, results }: Round): ToolCall[] {
  return calls.filter(({ name }, i) => /^(edit|write)$/.test(name) && results[i] && !results[i].error);
}

function inverseOf({ name, input }: ToolCall): Omit<ToolCall, 'id'> {
  const { path, oldString, newString } = input;
  // It writes new files only.
  if (name === 'write')
    return { name: 'shell', input: { command: `rm '${String(path).replaceAll("'", `'\\''`)}'` } };
  return { name: 'edit', input: { ...input, oldString: newString, newString: oldString } };
}

const pathsOf = (calls: readonly ToolCall[]) => calls.map(({ input }) => `\`${input.path}\``).join(', ');

/** The files of a search's result, each of which stands in a line of its own and ends in a colon. */
function filesFound(text: string, folder: string): string[] {
  return text
    .split('\n')
    .filter((line) => line.startsWith(folder) && line.endsWith(':'))
    .map((line) => line.slice(folder.length, -1).replace(/^[\\/]/, ''));
}

/** A file's lines, without their numbers. */
function linesOf(text: string): string[] {
  return text
    .split('\n')
    .slice(1)
    .map((line) => line.replace(/^\d+: /, ''));
}

const stemOf = (path: string) => path.slice(0, path.length - posix.extname(path).length);

function freeName(path: string, taken: ReadonlySet<string>): string {
  let name = path;
  for (let i = 2; taken.has(posix.basename(name)); i++) name = `${stemOf(path)}-${i}${posix.extname(path)}`;
  return name;
}

function pageOf(text: string): string {
  const shown = text.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`);
  return `<!doctype html>
<html>
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width">
    <title>${shown}</title>
    <style>
      body { display: grid; place-items: center; min-height: 90vh; font: 20px/1.5 system-ui, sans-serif; }
    </style>
  </head>
  <body>
    <h1>${shown}</h1>
  </body>
</html>
`;
}
