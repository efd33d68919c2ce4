import { developmentPages } from '../development-pages.ts';
import { inEveryLanguage, studio } from './studio.ts';

/** A scene among the pages that show parts of the application by themselves. */
export const developmentScene = inEveryLanguage(
  studio.extend<{ developmentPages: typeof developmentPages }>({
    developmentPages: [developmentPages, { option: true }],
  }),
);
