import { atom } from 'jotai';
import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { isStrictlyInside } from '#renderer/shared/paths.ts';
import { keepLocally, readLocally } from '#renderer/shared/storage/keep-locally.ts';
import type { ScopeGroupState } from '#shared/ipc/namespaces/doc-sync.ts';
import type { ScopeGroupRecord } from '#shared/ipc/namespaces/scope-group.ts';
import { totalFileCountAtom } from './documents.ts';
import { currentIntegratedProjectAtom, projectIdAtom } from './project.ts';

/** The path that stands for the whole project. */
export const WHOLE_PROJECT = '.';

/** Earlier versions had one switch for all folders, and all accounts of the computer. */
const FORMER_KEY = 'scopeGroup.isEnabled';
const keyOf = (projectId: number) => `${FORMER_KEY}:${projectId}`;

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

/** What was switched since the page has loaded, by project. */
const modeSwitchesAtom = atom<Readonly<Record<number, boolean>>>({});

const modeSwitchAtom = atom((get) => {
  const projectId = get(projectIdAtom);
  if (projectId === null) return false;
  return (
    get(modeSwitchesAtom)[projectId] ?? (readLocally(keyOf(projectId)) ?? readLocally(FORMER_KEY)) === 'true'
  );
});

/** Questions and synchronisation cover the active group alone. */
export const scopeGroupModeEnabledAtom = atom(
  (get) => get(scopeGroupModeAvailableAtom) && get(modeSwitchAtom),
);

/** Tells whether a file is none of the covered ones wherever it may be: the tree of a group has only its own. */
export const isOutsideScopeAtom = atom((get) => {
  const isGroupMode = get(scopeGroupModeEnabledAtom);
  const folders = get(activeScopeGroupAtom)?.selectedTargets.folders ?? [];
  const isCovered = (path: string) =>
    folders.some((folder) => folder === WHOLE_PROJECT || isStrictlyInside(path, folder));
  return (path: string) => isGroupMode && !isCovered(path);
});

/** A group without documents says nothing of the folder. */
export const isEmptyFolderAtom = atom(
  (get) => get(totalFileCountAtom) === 0 && !get(scopeGroupModeEnabledAtom),
);

/** In one go: nobody may see the one beside the former value of the other. */
const followScopeAtom = atom(null, (get, set, { isEnabled, activeGroupId }: ScopeGroupState) => {
  const projectId = get(projectIdAtom);
  if (projectId !== null) set(modeSwitchesAtom, (switches) => ({ ...switches, [projectId]: isEnabled }));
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

/** Switches the open project. */
export function setScopeGroupModeEnabled(isEnabled: boolean): void {
  const projectId = pageStore.get(projectIdAtom);
  if (projectId === null) return;
  keepLocally(keyOf(projectId), String(isEnabled));
  pageStore.set(modeSwitchesAtom, (switches) => ({ ...switches, [projectId]: isEnabled }));
}

/** The former switch stays on where a group was chosen with it. Call it once the groups are known. */
export function settleFormerSwitch(projectId: number, hasActiveGroup: boolean): void {
  if (readLocally(FORMER_KEY) === 'true' && readLocally(keyOf(projectId)) === null)
    setScopeGroupModeEnabled(hasActiveGroup);
}
