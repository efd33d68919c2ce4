import { z } from 'zod';
import { pageStore } from '#renderer/shared/page-store.ts';
import { panelKindOf } from './panel-kinds.ts';
import { allPanelsAtom, type Panel, type Panels, type PanelType, setPanels, withoutPanel } from './panels.ts';

const paneSchema = z.object({
  panelIds: z.array(z.string()).readonly(),
  activePanelId: z.string().nullable(),
});

export const storedPanelsSchema = z.object({
  panels: z.array(z.looseObject({ id: z.string(), type: z.string() })),
  main: paneSchema,
  sub: paneSchema,
  focusedPane: z.enum(['main', 'sub']),
});

type StoredPanels = z.infer<typeof storedPanelsSchema>;
type PanelRecord = Pick<StoredPanels['panels'][number], 'id' | 'type'>;

/** What there is to store of the panels that are open. */
export function panelsToStore() {
  const { panelMap, ...panes } = onlyStorable(pageStore.get(allPanelsAtom));
  return { panels: [...panelMap.values()].map((panel) => ({ ...panel })), ...panes };
}

/** Shows the panels as they once stood. */
export function restorePanels({ panels, ...panes }: StoredPanels): void {
  setPanels(onlyStorable({ panelMap: new Map(panels.map((panel) => [panel.id, panel])), ...panes }));
}

/** The panels as their kinds let them be stored, without those that can't be shown again. */
function onlyStorable({
  panelMap,
  ...panes
}: Omit<Panels, 'panelMap'> & { panelMap: ReadonlyMap<string, PanelRecord> }): Panels {
  const storable = [...panelMap.values()].flatMap((panel) => asStored(panel) ?? []);
  const panels = { panelMap: new Map(storable.map((panel) => [panel.id, panel])), ...panes };
  const lost = [...panes.main.panelIds, ...panes.sub.panelIds].filter((id) => !panels.panelMap.has(id));
  return lost.reduce<Panels>(withoutPanel, panels);
}

function asStored(panel: PanelRecord): Panel | undefined {
  const state = panelKindOf({ type: panel.type as PanelType })?.storedState?.safeParse(panel);
  return state?.success ? ({ id: panel.id, type: panel.type, ...state.data } as Panel) : undefined;
}
