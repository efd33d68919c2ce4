import i18next from 'i18next';
import { pageStore } from '#renderer/features/page-values/page-store.ts';
import { projectNameAtom } from '#renderer/features/page-values/project.ts';

/** Until the first folder the title is the product's name. */
export function watchWindowTitle(): () => void {
  return pageStore.sub(projectNameAtom, () => {
    document.title = pageStore.get(projectNameAtom) ?? i18next.t('common:emptyProject');
  });
}
