import { atom } from 'jotai';
import { buildSettings } from '#renderer/shared/build-settings.ts';
import { keepLocally, readLocally } from '#renderer/shared/keep-locally.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { ScopeGroupState } from '#shared/ipc/namespaces/doc-sync.ts';
import type { ScopeGroupRecord } from '#shared/ipc/namespaces/scope-group.ts';
import { totalFileCountAtom } from './documents.ts';
import { currentIntegratedProjectAtom, projectIdAtom } from './project.ts';

const MODE_KEY = 'scopeGroup.isEnabled';

/** Oldest first. */
export const scopeGroupListAtom = atom<readonly ScopeGroupRecord[]>([]);
export const activeScopeGroupIdAtom = atom<number | null>(null);

/** The list may still be that of the folder before. */
export const activeScopeGroupAtom = atom((get) => {
  const id = get(activeScopeGroupIdAtom);
  const projectId = get(projectIdAtom);
  return get(scopeGroupListAtom).find((group) => group.id === id && group.projectId === projectId) ?? null;
});

/** The folders of an integrated project are its scope already. */
export const scopeGroupModeAvailableAtom = atom(
  (get) => buildSettings.scopeGroupModeToggle && get(currentIntegratedProjectAtom) === null,
);

/** One switch for all projects. */
const modeSwitchAtom = atom(readLocally(MODE_KEY) === 'true');

/** Questions and synchronisation cover the active group alone. */
export const scopeGroupModeEnabledAtom = atom(
  (get) => get(scopeGroupModeAvailableAtom) && get(modeSwitchAtom),
);

/** A group without documents says nothing of the folder. */
export const isEmptyFolderAtom = atom(
  (get) => get(totalFileCountAtom) === 0 && !get(scopeGroupModeEnabledAtom),
);

/** In one go: nobody may see the one beside the former value of the other. */
const followScopeAtom = atom(null, (_get, set, { isEnabled, activeGroupId }: ScopeGroupState) => {
  set(modeSwitchAtom, isEnabled);
  set(activeScopeGroupIdAtom, activeGroupId);
});

/** Covers what was chosen in another window. */
export function followScope(scope: ScopeGroupState): void {
  pageStore.set(followScopeAtom, scope);
}

export function replaceScopeGroup(changed: ScopeGroupRecord): void {
  pageStore.set(scopeGroupListAtom, (groups) =>
    groups.map((group) => (group.id === changed.id ? changed : group)),
  );
}

export function setScopeGroupModeEnabled(isEnabled: boolean): void {
  keepLocally(MODE_KEY, String(isEnabled));
  pageStore.set(modeSwitchAtom, isEnabled);
}
