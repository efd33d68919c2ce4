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
 * A text's full name, as in `menu:jumpList.newWindow`. The Korean tables tell: English has further
 * names for its plural forms, which nobody looks up.
 */
export type TranslationKey = {
  [Namespace in keyof Tables]: `${Namespace}:${TextPath<Tables[Namespace]>}`;
}[keyof Tables];
