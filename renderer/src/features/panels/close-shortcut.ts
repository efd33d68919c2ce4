/*
 * Holds the close keys only while panels are on view and one is active. A derived atom tells when
 * that changes, and the old hold is released before a new one is taken.
 */
import { type Atom, atom } from 'jotai';
import { takeCloseKeys } from '#renderer/shared/keyboard/close-keys.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { panelKindOf } from './panel-kinds.ts';
import { activePanelAtom } from './panels.ts';
import { closePanelSafely } from './saving.ts';

/** The keys that close a tab close the active panel, as long as there is one on view. */
export function watchCloseActivePanelShortcut(areOnViewAtom: Atom<boolean>): () => void {
  const canCloseAtom = atom((get) => get(areOnViewAtom) && get(activePanelAtom) !== null);
  let release: (() => void) | undefined;
  const follow = () => {
    release?.();
    release = pageStore.get(canCloseAtom) ? takeCloseKeys(() => void closeActivePanel()) : undefined;
  };
  // A subscription reports only later changes, so the present state is applied once by hand.
  follow();
  const stop = pageStore.sub(canCloseAtom, follow);
  return () => {
    stop();
    release?.();
  };
}

/**
 * True while a closing is pending, so that pressing the keys again starts no second one.
 */
let isClosing = false;

async function closeActivePanel(): Promise<void> {
  const panel = pageStore.get(activePanelAtom);
  // When closeFront returns true, the key press is used up and the panel itself is not closed.
  if (isClosing || !panel || panelKindOf(panel)?.closeFront?.()) return;
  isClosing = true;
  try {
    await closePanelSafely(panel.id);
  } finally {
    isClosing = false;
  }
}
