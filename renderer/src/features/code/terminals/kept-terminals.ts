/**
 * Where the ids of each folder's terminals are stored: the shells keep running when the view is closed, and the next
 * view shows them again.
 */
const KEY = 'torvan.code.terminals';

interface KeptTerminals {
  ids: readonly string[];
  isHidden: boolean;
}

export function keptTerminals(folder: string): KeptTerminals {
  return { ids: [], isHidden: false, ...read()[folder] };
}

export function keepTerminal(folder: string, id: string): void {
  const { ids } = keptTerminals(folder);
  change(folder, { ids: [...new Set([...ids, id])] });
}

export function forgetTerminal(folder: string, id: string): void {
  change(folder, { ids: keptTerminals(folder).ids.filter((other) => other !== id) });
}

export function keepHidden(folder: string, isHidden: boolean): void {
  change(folder, { isHidden });
}

function read(): Record<string, KeptTerminals> {
  return JSON.parse(sessionStorage.getItem(KEY) ?? '{}');
}

function change(folder: string, changes: Partial<KeptTerminals>): void {
  const changed = { ...keptTerminals(folder), ...changes };
  sessionStorage.setItem(KEY, JSON.stringify({ ...read(), [folder]: changed }));
}
