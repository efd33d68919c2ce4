import i18next from 'i18next';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { shortenHomePath } from '#renderer/shared/paths.ts';
import type { IntegratedProjectListing } from '#shared/ipc/namespaces/project.ts';
import { fileTreeAtom } from './documents.ts';
import { currentIntegratedProjectAtom, integratedProjectsAtom, projectPathAtom } from './project.ts';

/** Reads them anew; what is known stays when that fails. */
export async function refreshIntegratedProjects(): Promise<void> {
  const result = await window.torvan.project.listIntegratedProjects();
  if (result.ok) pageStore.set(integratedProjectsAtom, result.data);
}

/** Sources come and go: so they are looked at with each project that opens, and when something changes in it. */
export function watchIntegratedProjects(): () => void {
  const refresh = () => void refreshIntegratedProjects();
  const refreshOpenOne = () => pageStore.get(currentIntegratedProjectAtom) && refresh();
  const stops = [pageStore.sub(projectPathAtom, refresh), pageStore.sub(fileTreeAtom, refreshOpenOne)];
  refresh();
  return joinStops(stops);
}

/** Its folders, a line each, with a mark at those that are out of reach. */
export function describeSources({ sources }: IntegratedProjectListing): string {
  const lines = sources.map(({ path, isAvailable }) =>
    isAvailable ? path : `${path} (${i18next.t('project:integrated.sourceUnavailable')})`,
  );
  return lines.join('\n');
}

/** Where a project lies. That of an integrated one is a folder of links, which nobody should have to know. */
export function describeLocation(
  path: string,
  integrated: IntegratedProjectListing | undefined,
  homePath: string,
): string {
  const [first, ...others] = integrated?.sources ?? [];
  const firstPath = shortenHomePath(first?.path ?? path, homePath);
  return others.length === 0
    ? firstPath
    : i18next.t('project:integrated.sourceSummary', { path: firstPath, count: others.length });
}
