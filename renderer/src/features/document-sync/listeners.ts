/*
 * Feeds one FolderNews object from two sources: atoms in the page store and events from the main
 * process. Folder state, tree, hash and job events pass through wrappers made by a single
 * createTurns call, whereas project, hash-clear, scope and reach changes call the object directly.
 * Each subscription is put on one disposal stack, so the returned function ends them together.
 */
import { hashClearRequestAtom } from '#renderer/features/project/documents.ts';
import { folderStateAtom, projectIdAtom } from '#renderer/features/project/project.ts';
import {
  activeScopeGroupIdAtom,
  scopeGroupListAtom,
  scopeGroupModeEnabledAtom,
} from '#renderer/features/project/scope-groups.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { createTurns } from './create-turns.ts';
import { FolderNews } from './folder-news.ts';

let running: (() => void) | undefined;

/** Keeps what the page knows of the open folder's files in step with the main process. */
export function startDocSyncRendererSync(): () => void {
  // A second start adds no listeners and hands out the same stop function, so whichever caller
  // stops first stops it for both.
  if (running) return running;
  const stack = new DisposableStack();
  const news = new FolderNews();
  news.changeProject();

  stack.defer(pageStore.sub(projectIdAtom, () => news.changeProject()));
  stack.defer(pageStore.sub(hashClearRequestAtom, () => news.forgetHashes()));
  for (const value of [scopeGroupModeEnabledAtom, activeScopeGroupIdAtom, scopeGroupListAtom]) {
    stack.defer(pageStore.sub(value, () => news.changeScope()));
  }

  const inTurn = createTurns();
  stack.defer(
    pageStore.sub(
      folderStateAtom,
      inTurn(() => news.tellContents()),
    ),
  );
  const { docSync } = window.torvan;
  stack.defer(
    docSync.setListener(
      'updateFileTree',
      inTurn((update) => news.onFileTreeUpdate(update)),
    ),
  );
  stack.defer(
    docSync.setListener(
      'hashUpdate',
      inTurn((update) => news.onHashUpdate(update)),
    ),
  );
  stack.defer(
    docSync.setListener(
      'jobProgress',
      inTurn((update) => news.onJobProgress(update)),
    ),
  );
  stack.defer(
    docSync.setListener(
      'jobFailures',
      inTurn((update) => news.applyJobFailures(update)),
    ),
  );
  stack.defer(docSync.setListener('scopeChanged', (update) => news.onScopeChange(update)));
  stack.defer(docSync.setListener('serviceReach', (update) => news.onServiceReach(update)));

  const stop = () => {
    // A stop function left over from an earlier run must not end a newer one, and a repeated call
    // does nothing.
    if (running !== stop) return;
    running = undefined;
    stack.dispose();
    news.reset();
  };
  running = stop;
  return stop;
}
