/*
 * Shows the sidebar section of scope groups and its prompt over invented data. On mount the page
 * publishes a sample folder and the answers for groups, turns the group mode on and only then
 * starts the listeners, so that these find the bridge filled. The number in the address sets how
 * many folders are generated, for trying the section with large trees.
 */
import { useEffect } from 'react';
import { startDocSyncRendererSync } from '#renderer/features/document-sync/listeners.ts';
import { setScopeGroupModeEnabled } from '#renderer/features/project/scope-groups.ts';
import { watchScopeGroups } from '#renderer/features/scope-groups/scope-group-actions.ts';
import { ScopeGroupPromptOverlay } from '#renderer/features/scope-groups/scope-group-prompt-overlay.tsx';
import { ScopeGroupSection } from '#renderer/features/scope-groups/scope-group-section.tsx';
import { QueryProvider } from '#renderer/shared/account/query-client.tsx';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { joinPath } from '#renderer/shared/paths.ts';
import type { FileTreeEntry } from '#shared/ipc/namespaces/doc-sync.ts';
import type { ScopeGroupRecord } from '#shared/ipc/namespaces/scope-group.ts';
import type { PageBridge } from '#shared/ipc/types.ts';
import styles from './files/files-page.module.css';
import { openSmallFolder, publishSampleFolder } from './files/sample-folder.ts';

const FILES_PER_FOLDER = 10;

/** The groups of a folder. `?scope-groups=10000` lets it have so many folders to choose from. */
export function ScopeGroupsPage() {
  useEffect(() => {
    publishSampleFolder();
    // Without the parameter `get` gives null, and without a value an empty text; `Number` makes 0
    // of both, and no folders are generated.
    publishGroups(Number(new URLSearchParams(location.search).get('scope-groups')));
    setScopeGroupModeEnabled(true);
    // Both calls return a function that stops them; joined, they become the cleanup of the effect.
    const stops = [startDocSyncRendererSync(), watchScopeGroups()];
    return joinStops(stops);
  }, []);
  return (
    <QueryProvider>
      <main className={styles.page}>
        <nav className={styles.sidebar}>
          <ScopeGroupSection />
        </nav>
        <div className={styles.question} style={{ height: 96 }}>
          <ScopeGroupPromptOverlay />
        </div>
      </main>
    </QueryProvider>
  );
}

/**
 * Adds the group answers to the bridge on `window.torvan`. The list is fixed: creating, updating
 * or deleting gets a successful answer but does not change what `listGroups` returns.
 */
function publishGroups(folderCount: number): void {
  const entries = entriesIn(folderCount);
  // The id doubles as the time of creation and change, so a higher id is also a newer group.
  const groupOf = (id: number, name: string, folders: string[], selectedDocumentCount: number) => ({
    ...{ id, projectId: 1, name, selectedTargets: { folders }, selectedDocumentCount },
    ...{ createdAt: id, updatedAt: id },
  });
  // Chosen for their extremes: a short name, one too long for a sidebar with a five-digit count,
  // and a group with no documents.
  const groups: ScopeGroupRecord[] = [
    groupOf(1, '계약', ['계약'], 4),
    groupOf(2, 'Distribution agreements and price lists of all subsidiaries, 2019 to 2025', ['2015'], 12345),
    groupOf(3, '회의록', ['회의록'], 0),
  ];
  const answer = async (data: unknown) => ({ ok: true, data });
  const scopeGroup = {
    setListener: () => () => {},
    listGroups: () => answer(groups),
    getActiveGroupId: () => answer(null),
    setActiveGroupId: () => answer(undefined),
    deleteGroup: () => answer(undefined),
    // What the caller sends is spread last and wins over the defaults; the current time merely
    // supplies an id unlike those of the fixed groups.
    createGroup: (group: object) => answer({ ...groupOf(Date.now(), '', [], 0), ...group }),
    updateGroup: (group: object) => answer({ ...groupOf(0, '', [], 0), ...group }),
    loadScopeSelectionFileEntries: () => answer({ entries }),
  };
  // Answers with every thousandth file, whatever was searched for. 10000 folders make 100000
  // entries and so 100 paths; the empty arrays vanish in `flatMap`.
  const findPaths = () => answer(entries.flatMap(({ path }, i) => (i % 1000 === 0 ? path : [])));
  const getBusyState = () => answer({ isScanning: false, hasLocalJobs: false });
  Object.assign(window.torvan, { scopeGroup } as unknown as PageBridge);
  // Another scope has another tree.
  const updateScopeGroupState = async () => setTimeout(openSmallFolder);
  // Merged into the existing `docSync` rather than put in its place, so its other methods remain.
  Object.assign(window.torvan.docSync, { findPaths, getBusyState, updateScopeGroupState });
}

/**
 * Generates the files of `folderCount` folders as one flat list; the folders exist only as parts
 * of the paths.
 */
function entriesIn(folderCount: number): FileTreeEntry[] {
  const kinds = ['계약', '회의록', '보고서', '견적', 'Budgets', 'Invoices', 'Agreements', 'Minutes'];
  return Array.from({ length: folderCount }, (_, i) => {
    // The year changes with each folder and the kind after every 16. For i = 37 the year is 2015 +
    // 7 = 2022, the kind is 37 >> 4 = 2, `보고서`, and the folder is `37`, which keeps every path
    // unique.
    const folder = joinPath(`${2015 + (i % 10)}`, kinds[(i >> 4) % kinds.length] ?? '', `${i}`);
    // `n` serves as the month too, counted from 0, so ten files are dated the first of January to
    // October of the folder's year.
    return Array.from({ length: FILES_PER_FOLDER }, (_file, n) => ({
      path: joinPath(folder, `${n}.pdf`),
      isFolder: false,
      modifiedAt: Date.UTC(2015 + (i % 10), n),
    }));
  }).flat();
}
