import type { koreanResources } from './resources.ts';

type Tables = typeof koreanResources;

type TextPath<Node> = {
  [Name in keyof Node & string]: Node[Name] extends string
    ? Name
    : Node[Name] extends readonly unknown[]
      ? never
      : `${Name}.${TextPath<Node[Name]>}`;
}[keyof Node & string];

/**
 * Full name of a translation, such as `menu:jumpList.newWindow`. Taken from the Korean tables, because the
 * English ones have additional keys for plurals.
 */
export type TranslationKey = {
  [Namespace in keyof Tables]: `${Namespace}:${TextPath<Tables[Namespace]>}`;
}[keyof Tables];
