/*
 * Keeps the list of groups and the active id in the page store in step with the service behind
 * `window.torvan`. Loading, pushed changes and the user's actions all write to these two atoms.
 * The list has to be written before the active id, since `knownId` accepts only ids that are in
 * the list. Loading and creating compare the project again after waiting, so a late answer doesn't
 * end up in another project.
 */
import i18next from 'i18next';
import { hasLocalJobs } from '#renderer/features/document-sync/busy-state.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import {
  activeScopeGroupIdAtom,
  replaceScopeGroup,
  scopeGroupListAtom,
  settleFormerSwitch,
} from '#renderer/features/project/scope-groups.ts';
import { isDone } from '#renderer/shared/errors/ipc-failure.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

/** What the dialog for a group answers with. */
export interface ScopeSelection {
  /** As typed. */
  name: string;
  selectedFolderPaths: string[];
  selectedDocumentCount: number;
}

const { get, set } = pageStore;

/** Has the groups of the open project at hand. */
export function watchScopeGroups(): () => void {
  // The subscription reports later changes only, so the project that is already open is loaded
  // here.
  void loadGroups();
  const stops = [
    pageStore.sub(projectIdAtom, () => void loadGroups()),
    window.torvan.scopeGroup.setListener('groupsChanged', (projectId, groups) => {
      if (projectId !== get(projectIdAtom)) return;
      set(scopeGroupListAtom, groups);
      // `knownId` serves as the updater and receives the current id. If 2 is active and the new
      // list holds 1 and 3, the result is null.
      set(activeScopeGroupIdAtom, knownId);
    }),
  ];
  return joinStops(stops);
}

async function loadGroups(): Promise<void> {
  const projectId = get(projectIdAtom);
  // Emptied before the first wait, so the groups of the former project aren't shown while the new
  // ones load.
  set(scopeGroupListAtom, []);
  set(activeScopeGroupIdAtom, null);
  if (projectId === null) return;
  const { listGroups, getActiveGroupId } = window.torvan.scopeGroup;
  const [list, activeId] = await Promise.all([listGroups(projectId), getActiveGroupId(projectId)]);
  // If project 9 was opened while 8 was loading, the answer for 8 is dropped here. A failed
  // listing leaves the list empty.
  if (projectId !== get(projectIdAtom) || !list.ok) return;
  set(scopeGroupListAtom, list.data);
  // Without an answer about the active group the list still stands, but the former switch isn't
  // settled on a guess.
  if (!activeId.ok) return;
  set(activeScopeGroupIdAtom, knownId(activeId.data));
  settleFormerSwitch(projectId, get(activeScopeGroupIdAtom) !== null);
}

export const scopeGroupActions = {
  /** The new group narrows questions at once, unless that would interrupt the work on documents. */
  async create({ name, selectedFolderPaths, selectedDocumentCount }: ScopeSelection): Promise<void> {
    const projectId = get(projectIdAtom);
    if (projectId === null) return;
    const result = await window.torvan.scopeGroup.createGroup({
      projectId,
      name,
      defaultNamePrefix: i18next.t('common:scopeGroup.defaultGroupNamePrefix'),
      selectedTargets: { folders: selectedFolderPaths },
      selectedDocumentCount,
    });
    // If the project has changed meanwhile, the group has been stored but doesn't belong in the
    // list now shown.
    if (!isDone(result) || projectId !== get(projectIdAtom)) return;
    set(scopeGroupListAtom, (groups) => [...groups, result.data]);
    const isBusy = await hasLocalJobs();
    // Asking about local jobs was another wait, so the project is compared once more.
    if (!isBusy && projectId === get(projectIdAtom)) set(activeScopeGroupIdAtom, result.data.id);
  },

  async update(
    id: number,
    { name, selectedFolderPaths, selectedDocumentCount }: ScopeSelection,
  ): Promise<void> {
    const projectId = get(projectIdAtom);
    if (projectId === null) return;
    const result = await window.torvan.scopeGroup.updateGroup({
      id,
      projectId,
      name,
      selectedTargets: { folders: selectedFolderPaths },
      selectedDocumentCount,
    });
    if (isDone(result)) replaceScopeGroup(result.data);
  },

  setActive(id: number | null): void {
    const activeId = knownId(id);
    // The page changes at once, without waiting for the service to store the choice. An id that
    // isn't listed is stored as null.
    set(activeScopeGroupIdAtom, activeId);
    const projectId = get(projectIdAtom);
    if (projectId !== null) void window.torvan.scopeGroup.setActiveGroupId(projectId, activeId);
  },

  async delete(id: number): Promise<void> {
    const projectId = get(projectIdAtom);
    if (projectId === null) return;
    const result = await window.torvan.scopeGroup.deleteGroup(projectId, id);
    if (!isDone(result)) return;
    set(scopeGroupListAtom, (groups) => groups.filter((group) => group.id !== id));
    // After the filter above, this clears the active id if the deleted group was the active one,
    // and otherwise keeps it.
    set(activeScopeGroupIdAtom, knownId);
  },
};

/**
 * Reads the list at the time of the call; null matches no group and stays null.
 */
function knownId(id: number | null): number | null {
  return get(scopeGroupListAtom).some((group) => group.id === id) ? id : null;
}
