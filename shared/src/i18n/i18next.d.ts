import type { koreanResources } from './resources.ts';

declare module 'i18next' {
  /** A text that no table holds does not compile. */
  interface CustomTypeOptions {
    defaultNS: 'common';
    resources: typeof koreanResources;
  }
}
