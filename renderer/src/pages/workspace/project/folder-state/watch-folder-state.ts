import {
  folderStateAtom,
  projectIdAtom,
  projectLoadFailedAtom,
  projectPathAtom,
} from '#renderer/features/project/project.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { projectActions } from '../project-actions.ts';
import { refreshDocuments } from '../refresh-documents.ts';

const LOOK_AGAIN_MS = 5000;
let isWatching = false;
let nextLook: ReturnType<typeof setTimeout> | undefined;

/** Folders are moved and drives unplugged while people are elsewhere: so it looks again when they come back. */
export function watchFolderState(): () => void {
  isWatching = true;
  const look = () => void lookAtFolder();
  const stopFollowing = pageStore.sub(projectPathAtom, () => {
    pageStore.set(folderStateAtom, 'readable');
    look();
  });
  const stopListening = window.torvan.docSync.setListener('folderMissing', ({ projectPath }) => {
    if (projectPath !== pageStore.get(projectPathAtom)) return;
    // It may be back already, which has to be seen as its return.
    pageStore.set(folderStateAtom, 'missing');
    look();
  });
  window.addEventListener('focus', look);
  look();
  return joinStops([
    () => clearTimeout(nextLook),
    () => window.removeEventListener('focus', look),
    stopListening,
    stopFollowing,
    () => {
      isWatching = false;
    },
  ]);
}

export async function lookAtFolder(): Promise<void> {
  const path = pageStore.get(projectPathAtom);
  if (path === null) return;
  const result = await window.torvan.project.getFolderState(path);
  if (!result.ok || path !== pageStore.get(projectPathAtom)) return;
  const isBack = pageStore.get(folderStateAtom) !== 'readable' && result.data === 'readable';
  pageStore.set(folderStateAtom, result.data);
  clearTimeout(nextLook);
  // A drive is plugged in again before the eyes of its user.
  if (isWatching && result.data !== 'readable') nextLook = setTimeout(lookAtFolder, LOOK_AGAIN_MS);
  if (!isBack) return;
  if (pageStore.get(projectLoadFailedAtom)) await projectActions.updateProjectIdFromProjectPath();
  // Nobody looks at a folder that was gone until this asks for it, whatever was under way when it went.
  else refreshDocuments(pageStore.get(projectIdAtom));
}
