import i18next from 'i18next';
import { projectNameAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

/** Until the first folder the title is the product's name. */
export function watchWindowTitle(): () => void {
  return pageStore.sub(projectNameAtom, () => {
    document.title = pageStore.get(projectNameAtom) ?? i18next.t('common:emptyProject');
  });
}
