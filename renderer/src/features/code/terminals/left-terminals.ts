/** The terminals of each folder outlast their page for a while, so that the next one can take them up. */
const KEY = 'torvan.code.terminals';

type Terminals = Record<string, string[]>;

/** Those of the page before this one. */
const left = read();

export function leftTerminals(folder: string): readonly string[] {
  return left[folder] ?? [];
}

/** This page shows the terminal now. */
export function keepTerminal(folder: string, id: string): void {
  left[folder] = leftTerminals(folder).filter((other) => other !== id);
  const kept = read();
  write({ ...kept, [folder]: [...new Set([...(kept[folder] ?? []), id])] });
}

export function forgetTerminal(folder: string, id: string): void {
  const kept = read();
  write({ ...kept, [folder]: (kept[folder] ?? []).filter((other) => other !== id) });
}

function read(): Terminals {
  return JSON.parse(sessionStorage.getItem(KEY) ?? '{}');
}

function write(terminals: Terminals): void {
  sessionStorage.setItem(KEY, JSON.stringify(terminals));
}
