import { projectIdAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { selectedQuickActionAtom } from './quick-action.ts';
import { clearQuickAction } from './select-quick-action.ts';

/**
 * Clears a quick action when another project is opened, because its form contains documents of the project. Other text
 * stays.
 */
export function clearComposerOnProjectChange(): () => void {
  let known = pageStore.get(projectIdAtom);
  return pageStore.sub(projectIdAtom, () => {
    const projectId = pageStore.get(projectIdAtom);
    if (projectId === null) return;
    if (known !== null && projectId !== known && pageStore.get(selectedQuickActionAtom)) clearQuickAction();
    known = projectId;
  });
}
