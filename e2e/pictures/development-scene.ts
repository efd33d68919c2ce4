import { type DevelopmentPages, developmentPages } from '../development-pages.ts';
import { inEveryLanguage, studio } from './studio.ts';

const withDevelopmentPages = studio.extend<object, { developmentPages: DevelopmentPages }>({
  developmentPages: [...developmentPages],
});

/** A scene among the pages that show parts of the application by themselves. */
export const developmentScene = inEveryLanguage(withDevelopmentPages);
