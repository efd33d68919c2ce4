/*
 * Lists the folders of each message and posts the results back piece by piece.
 */
import { parentPort } from 'node:worker_threads';
import { type FoldersToList, listFolders } from './list-folders.ts';

parentPort?.on('message', (question: FoldersToList) =>
  listFolders(question, (listed) => parentPort?.postMessage(listed)),
);
