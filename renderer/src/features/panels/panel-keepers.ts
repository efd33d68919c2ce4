import type { Panel } from './panels.ts';

/** Keeps from loss what people do in panels of one type. Every answer tells whether nothing was left unsaved. */
export interface PanelKeeper {
  /** Asked before one panel closes, which stays open on a no. */
  save(panel: Panel): Promise<boolean>;
  /** Called after it has closed. */
  release?(panel: Panel): void;
  /** Asked before the page or its folder goes, also for what no panel shows. */
  saveAll(): Promise<boolean>;
}

const keepers = new Map<Panel['type'], PanelKeeper>();

/** Returns its remover. */
export function registerPanelKeeper(type: Panel['type'], keeper: PanelKeeper): () => void {
  keepers.set(type, keeper);
  return () => keepers.delete(type);
}

export function keeperOf({ type }: Panel): PanelKeeper | undefined {
  return keepers.get(type);
}

/** Each gets its chance, also when another one fails. */
export async function saveAllPanels(): Promise<boolean> {
  const answers = await Promise.allSettled([...keepers.values()].map(async (keeper) => keeper.saveAll()));
  return answers.every((answer) => answer.status === 'fulfilled' && answer.value);
}
