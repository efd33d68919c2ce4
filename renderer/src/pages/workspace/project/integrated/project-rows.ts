import { atom } from 'jotai';
import { baseName } from '#renderer/shared/paths.ts';
import type { IntegratedProjectListing } from '#shared/ipc/namespaces/project.ts';

export interface ProjectRow {
  path: string;
  name: string;
  isCurrent: boolean;
  /** Absent for a plain folder. */
  integrated: IntegratedProjectListing | undefined;
}

/** Ticked in the list of projects, in that order; stays while the list is closed. */
export const selectedPathsAtom = atom<readonly string[]>([]);

interface ListedProjects {
  currentPath: string | null;
  recentPaths: readonly string[];
  integratedProjects: readonly IntegratedProjectListing[];
}

/** The open project first, then the last used. */
export function projectRows({ currentPath, recentPaths, integratedProjects }: ListedProjects): ProjectRow[] {
  const paths = new Set([...(currentPath === null ? [] : [currentPath]), ...recentPaths]);
  return [...paths].map((path) => {
    const integrated = integratedProjects.find(({ projectPath }) => projectPath === path);
    return { path, name: integrated?.name ?? baseName(path), isCurrent: path === currentPath, integrated };
  });
}

/** Why a row cannot be ticked, as a key of the texts: integrated projects are made of plain folders only. */
export function disabledReason(row: ProjectRow, selected: readonly ProjectRow[]) {
  if (row.isCurrent && row.integrated) return 'currentIntegratedDisabled';
  if (selected.includes(row)) return undefined;
  const wouldNest = selected.some((other) => other.integrated || row.integrated);
  return wouldNest ? 'nestedDisabled' : undefined;
}

/** The project that is made of just these folders, in whatever order. */
export function findBySources(
  integratedProjects: readonly IntegratedProjectListing[],
  sourcePaths: readonly string[],
): IntegratedProjectListing | undefined {
  const wanted = new Set(sourcePaths);
  return integratedProjects.find(
    ({ sources }) => sources.length === wanted.size && sources.every(({ path }) => wanted.has(path)),
  );
}

export const LONGEST_NAME = 100;

export function buildDefaultName(sourceNames: readonly string[]): string {
  // A character that the cut would halve is left out.
  return sourceNames
    .join('+')
    .slice(0, LONGEST_NAME)
    .replace(/[\ud800-\udbff]$/, '');
}
