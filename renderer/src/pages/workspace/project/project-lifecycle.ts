import { projectIdAtom, projectLoadFailedAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import { onServiceBack } from '#renderer/shared/account/service-reach.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { projectActions } from './project-actions.ts';
import { untilSettled } from './project-id.ts';

const log = areaLog('PROJECT');

/** The latest registration; every older one that still waits is dropped. */
let generation = 0;

/** Finds out the id of each folder that the page opens, and then tells the main process which folder it shows. */
export function watchProjectLifecycle(): () => void {
  const openFolder = () => {
    // The former folder's news must not reach the next one's page.
    void register(null);
    void projectActions.updateProjectIdFromProjectPath();
  };
  openFolder();
  return joinStops([
    pageStore.sub(projectPathAtom, openFolder),
    pageStore.sub(projectIdAtom, () => void registerOnceShown()),
    onServiceBack(() => {
      if (pageStore.get(projectLoadFailedAtom)) void projectActions.updateProjectIdFromProjectPath();
    }),
    () => {
      generation += 1;
    },
  ]);
}

/** The page comes first: what follows from the registration keeps the machine busy. */
async function registerOnceShown(): Promise<void> {
  const path = pageStore.get(projectPathAtom);
  if (path === null || pageStore.get(projectIdAtom) === null) return;
  generation += 1;
  const own = generation;
  await untilSettled();
  if (own === generation) await register(path);
}

async function register(path: string | null): Promise<void> {
  generation += 1;
  const result = await window.torvan.project.registerProject(path);
  if (!result.ok) log.warn('프로젝트 등록 실패:', result.error);
}
