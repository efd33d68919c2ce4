import { type Atom, atom } from 'jotai';
import { pageStore } from '#renderer/shared/page-store.ts';
import { activePanelIdAtom, hasNoPanelsAtom } from './panels.ts';
import { closePanelSafely } from './saving.ts';

/** The main process keeps the keys from the menu as long as there is a panel on view that they can close. */
export function watchCloseActivePanelShortcut(areOnViewAtom: Atom<boolean>): () => void {
  const canCloseAtom = atom((get) => get(areOnViewAtom) && !get(hasNoPanelsAtom));
  const enable = () => setEnabled(pageStore.get(canCloseAtom));
  enable();
  const stops = [
    pageStore.sub(canCloseAtom, enable),
    window.torvan.app.setListener('closeActivePanelShortcut', () => void closeActivePanel()),
  ];
  return () => {
    for (const stop of stops) stop();
    setEnabled(false);
  };
}

let isClosing = false;

async function closeActivePanel(): Promise<void> {
  if (isClosing) return;
  const panelId = pageStore.get(activePanelIdAtom);
  if (panelId === null) {
    setEnabled(false);
    return;
  }
  isClosing = true;
  try {
    await closePanelSafely(panelId);
  } finally {
    isClosing = false;
  }
}

function setEnabled(isEnabled: boolean): void {
  void window.torvan.app.setCloseActivePanelShortcutEnabled(isEnabled);
}
