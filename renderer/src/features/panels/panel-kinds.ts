import { type Atom, useAtomValue } from 'jotai';
import type { ComponentType, ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { ZodType } from 'zod';
import type { MenuItem } from '#renderer/shared/components/menu/menu.tsx';
import { type PaneId, type Panel, type PanelStates, type PanelType, panelMapAtom } from './panels.ts';

/** All that the workspace needs to know of one type of panels. */
export interface PanelKind<Type extends PanelType> {
  /** Its name on the tab, in the language of the moment. */
  name(panel: Panel<Type>): string;
  /** For panels whose names may be the same: the tab then has the first of these that no other tab has. */
  longerNames?(panel: Panel<Type>): readonly string[];
  /** 16 px wide. */
  icon(panel: Panel<Type>): ReactNode;
  Content: ComponentType<PanelContentProps<Type>>;
  /**
   * The content of such panels stays in place for a while, unseen, when another tab comes to the front. It must bear
   * that: keys that it listens to on the whole page are not meant for it then (`checkVisibility`).
   */
  isSlowToOpen?: boolean;
  /**
   * What of its state is there again when the page is loaded anew or its folder is opened again. With null
   * its panels are closed by then.
   */
  storedState: ZodType<PanelStates[Type]> | null;
  /** Keeps from loss what people do in its panels; null where there is nothing to lose. */
  keeper: PanelKeeper<Type> | null;
  /**
   * What the keys that close a tab do first, such as closing one of several web pages. False: only the panel itself is
   * left to close.
   */
  closeFront?(): boolean;
  /** A hook; it gives what the menu of the tab offers beside what all tabs have. */
  useMenuItems?(panel: Panel<Type>): readonly MenuItem[];
}

export interface PanelContentProps<Type extends PanelType = PanelType> {
  /** `updatePanel` changes what it holds. */
  panel: Panel<Type>;
  pane: PaneId;
  /** Whether the user works in this pane. */
  isFocused: boolean;
  /** Off while a page inside this one must leave the pointer alone. */
  mouseEventsEnabled: boolean;
}

/** Each `save` tells whether nothing was left unsaved. */
export interface PanelKeeper<Type extends PanelType> {
  /** Puts a mark on the tab. */
  hasUnsavedAtom(panel: Panel<Type>): Atom<boolean>;
  /** Asked before one panel closes, which stays open on a no. */
  save(panel: Panel<Type>): Promise<boolean>;
  /** Called after it has closed. What could not be saved is there again when it opens the next time. */
  release(panel: Panel<Type>): void;
  /** Asked before the page or its folder goes, also for what no panel shows. */
  saveAll(): Promise<boolean>;
}

/** One for every type there is, or null where this build goes without it. */
export type PanelKinds = { [Type in PanelType]: PanelKind<Type> | null };

const kinds: Partial<PanelKinds> = {};

export function registerPanelKinds(more: Partial<PanelKinds>): void {
  Object.assign(kinds, more);
}

export function panelKindOf<Type extends PanelType>({ type }: { type: Type }): PanelKind<Type> | null {
  const known: PanelKinds[Type] | undefined = kinds[type];
  return known ?? null;
}

export function usePanelName(panel: Panel | null): string {
  // Names follow the language.
  useTranslation();
  const panels = useAtomValue(panelMapAtom);
  if (!panel) return '';
  const [name = '', ...longer] = namesOf(panel);
  if (longer.length === 0) return name;
  const others = panels.values().filter(({ id }) => id !== panel.id);
  const taken = new Set([...others].flatMap(namesOf));
  return [name, ...longer].find((each) => !taken.has(each)) ?? name;
}

function namesOf(panel: Panel): readonly string[] {
  const kind = panelKindOf(panel);
  return kind ? [kind.name(panel), ...(kind.longerNames?.(panel) ?? [])] : [];
}

/** Of what this build can show. */
export function allPanelKinds() {
  return Object.values(kinds).filter((kind) => kind !== null);
}
