import { WHOLE_PROJECT } from '#renderer/features/project/scope-groups.ts';
import { baseName, parentPath, pathSeparator } from '#renderer/shared/paths.ts';
import { comparableName } from '#shared/documents/names.ts';
import type { FileTreeEntry } from '#shared/ipc/namespaces/doc-sync.ts';
import { foldersAround } from '../scope-tree.ts';
import type { ScopeTree } from '../use-scope-tree.ts';

/** What speaks for folders. */
export interface Clues {
  /** Documents about the same, the best first. Some may have gone. */
  paths: readonly string[];
  /** For each word that was sought, the forms by which names may hold it. */
  words: readonly (readonly string[])[];
}

export interface RecommendedFolder {
  path: string;
  /** Those of the documents that lie in it, the best first; none where its name alone speaks for it. */
  fileNames: readonly string[];
  modifiedAt: number;
}

/** Rather than read a longer list, people describe more exactly what they look for. */
const MOST = 5;

/** Of names that hold some of the words only those count that do so well compared with the best. */
const COMPARED = 0.75;

/**
 * The folders to choose for what was sought, the best first. A document speaks for the folder around it whose name
 * fits, otherwise for the one that it lies in.
 */
export function recommendFolders({ entries, countByFolder }: ScopeTree, clues: Clues): RecommendedFolder[] {
  const scores = rateNames(countByFolder, clues.words);
  const found = new Set(clues.paths);
  const present = new Set(entries.flatMap(({ path }) => (found.has(path) ? path : [])));
  const filesByFolder = Map.groupBy(
    clues.paths.filter((path) => present.has(path)),
    (path) => foldersAround(path).find((folder) => scores.has(folder)) ?? parentPath(path) ?? WHOLE_PROJECT,
  );
  // The whole project is no choice among its folders.
  filesByFolder.delete(WHOLE_PROJECT);
  for (const [folder, files] of filesByFolder) {
    scores.set(folder, (scores.get(folder) ?? 0) + files.length / present.size);
  }
  return [...scores]
    .sort(([, a], [, b]) => b - a)
    .slice(0, MOST)
    .map(([path]) => ({
      path,
      fileNames: (filesByFolder.get(path) ?? []).map(baseName),
      modifiedAt: latestChangeIn(path, entries),
    }));
}

/** How much of the words the names of folders hold, from 0 to 1, for those that hold most of it. */
function rateNames(countByFolder: ScopeTree['countByFolder'], words: Clues['words']): Map<string, number> {
  const heldByFolder = new Map<string, readonly number[]>();
  const counts = words.map(() => 0);
  for (const [path, documentCount] of countByFolder) {
    if (documentCount === 0 || path === WHOLE_PROJECT) continue;
    const held = findHeld(baseName(path), words);
    if (held.length > 0) heldByFolder.set(path, held);
    for (const word of held) counts[word] = (counts[word] ?? 0) + 1;
  }
  // What every second folder is called says little.
  const weights = counts.map((count) => Math.log(1 + countByFolder.size / (count || 1)));
  const total = weights.reduce((sum, weight) => sum + weight, 0);

  const scores = new Map<string, number>();
  for (const [path, own] of heldByFolder) {
    const around = new Set(foldersAround(path).flatMap((folder) => heldByFolder.get(folder) ?? []));
    // The folder around it stands for it, too.
    if (own.every((word) => around.has(word))) continue;
    const held = [...new Set([...around, ...own])];
    scores.set(path, held.reduce((sum, word) => sum + (weights[word] ?? 0), 0) / total);
  }
  const best = scores.values().reduce((most, score) => Math.max(most, score), 0);
  return new Map([...scores].filter(([, score]) => score >= COMPARED * best));
}

/** Words by script, as names put them together: "FY2026", "2026년계약". */
const piece = /\p{N}+|\p{Script=Hangul}+|[\p{L}--\p{Script=Hangul}]+/gv;

function findHeld(name: string, words: Clues['words']): number[] {
  const pieces = comparableName(name).toLowerCase().match(piece) ?? [];
  return words.flatMap((forms, word) => (forms.some((form) => isIn(pieces, form)) ? word : []));
}

/** Korean nouns join others without a blank. */
function isIn(pieces: readonly string[], form: string): boolean {
  const isKorean = /^\p{Script=Hangul}/u.test(form);
  return pieces.some((one) =>
    isKorean ? one.includes(form) : [form, `${form}s`, `${form}es`].includes(one),
  );
}

function latestChangeIn(folder: string, entries: readonly FileTreeEntry[]): number {
  return entries.reduce(
    (latest, { path, modifiedAt = 0 }) =>
      modifiedAt > latest && path.startsWith(folder + pathSeparator) ? modifiedAt : latest,
    0,
  );
}
