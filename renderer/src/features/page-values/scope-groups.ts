/*
 * Holds the scope groups, the id of the active one and the mode switch as atoms. The active group
 * is derived from list and id, while the switch starts from the locally kept value.
 */
import { atom } from 'jotai';
import { buildSettings } from '#renderer/shared/build-settings.ts';
import { keepLocally, readLocally } from '#renderer/shared/keep-locally.ts';
import type { ScopeGroupRecord } from '#shared/ipc/namespaces/scope-group.ts';
import { pageStore } from './page-store.ts';

const MODE_KEY = 'scopeGroup.isEnabled';

/** Oldest first. */
export const scopeGroupListAtom = atom<readonly ScopeGroupRecord[]>([]);
export const activeScopeGroupIdAtom = atom<number | null>(null);

/**
 * Null without an id, and also when the list has no group with that id.
 */
export const activeScopeGroupAtom = atom((get) => {
  const id = get(activeScopeGroupIdAtom);
  return get(scopeGroupListAtom).find((group) => group.id === id) ?? null;
});

/**
 * Changed only through setScopeGroupModeEnabled, since the exported atom is derived and cannot be
 * set.
 */
const modeSwitchAtom = atom(readLocally(MODE_KEY) === 'true');

/** Questions and synchronisation cover the active group alone. The switch is one for all folders. */
export const scopeGroupModeEnabledAtom = atom(
  (get) => buildSettings.scopeGroupModeToggle && get(modeSwitchAtom),
);

export function setScopeGroupModeEnabled(isEnabled: boolean): void {
  keepLocally(MODE_KEY, String(isEnabled));
  pageStore.set(modeSwitchAtom, isEnabled);
}
