import { DevelopmentPages } from '../development-pages.ts';
import { inEveryLanguage, studio } from './studio.ts';

const withDevelopmentPages = studio.extend<object, { developmentPages: DevelopmentPages }>({
  developmentPages: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the names that a fixture needs from here.
    async ({}, use) => {
      const pages = await DevelopmentPages.build();
      await use(pages);
      await pages.remove();
    },
    { scope: 'worker' },
  ],
});

/** A scene among the pages that show parts of the application by themselves. */
export const developmentScene = inEveryLanguage(withDevelopmentPages);
