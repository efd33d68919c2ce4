import { atom } from 'jotai';
import type { ScopeGroupRecord } from '#shared/ipc/namespaces/scope-group.ts';

/** Oldest first. */
export const scopeGroupListAtom = atom<readonly ScopeGroupRecord[]>([]);
export const activeScopeGroupIdAtom = atom<number | null>(null);

export const activeScopeGroupAtom = atom((get) => {
  const id = get(activeScopeGroupIdAtom);
  return get(scopeGroupListAtom).find((group) => group.id === id) ?? null;
});
