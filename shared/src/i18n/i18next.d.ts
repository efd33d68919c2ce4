import type { koreanResources } from './resources.ts';

declare module 'i18next' {
  /** Makes unknown translation keys a compile-time error. */
  interface CustomTypeOptions {
    defaultNS: 'common';
    resources: typeof koreanResources;
  }
}
