import { pageStore } from '#renderer/shared/page-store.ts';
import { keeperOf } from './panel-keepers.ts';
import { closePanel, panelMapAtom } from './panels.ts';

/** Closes a panel once nothing in it can be lost. False: it stays open, or was not. */
export async function closePanelSafely(panelId: string): Promise<boolean> {
  const panel = pageStore.get(panelMapAtom).get(panelId);
  if (!panel) return false;
  const keeper = keeperOf(panel);
  if (keeper && !(await keeper.save(panel).catch(() => false))) return false;
  closePanel(panelId);
  keeper?.release?.(panel);
  return true;
}

/** One after the other; one that stays open does not keep the others. */
export async function closePanelsSafely(panelIds: readonly string[]): Promise<void> {
  for (const panelId of panelIds) await closePanelSafely(panelId);
}
