import { atom } from 'jotai';
import { pageStore } from '#renderer/shared/page-store.ts';

export type PaneId = 'main' | 'sub';

/**
 * What a panel of each type holds. Whatever defines a type adds it here, by `declare module`, and then
 * everybody can open it: `openPanel({ id: 'terminal:1', type: 'terminal', ... })`.
 */
export interface PanelStates {
  'split-guide': object;
}

export type PanelType = keyof PanelStates;

/** One tab of a pane. How its type looks and what it shows says its `PanelKind`. */
export type Panel<Type extends PanelType = PanelType> = {
  [Each in Type]: { id: string; type: Each } & PanelStates[Each];
}[Type];

/** For what only panels of one type hold. */
export function asType<Type extends PanelType>(
  type: Type,
  panel: Panel | null | undefined,
): Panel<Type> | undefined {
  return panel?.type === type ? (panel as Panel<Type>) : undefined;
}

interface Pane {
  readonly panelIds: readonly string[];
  readonly activePanelId: string | null;
}

export interface Panels {
  readonly panelMap: ReadonlyMap<string, Panel>;
  readonly main: Pane;
  /** Shown beside the main pane as long as it holds a panel. */
  readonly sub: Pane;
  readonly focusedPane: PaneId;
}

const emptyPane: Pane = { panelIds: [], activePanelId: null };
const noPanels: Panels = { panelMap: new Map(), main: emptyPane, sub: emptyPane, focusedPane: 'main' };

const panelsAtom = atom(noPanels);
export const allPanelsAtom = atom((get) => get(panelsAtom));

export const panelMapAtom = atom((get) => get(panelsAtom).panelMap);
export const mainPanelIdsAtom = atom((get) => get(panelsAtom).main.panelIds);
export const subPanelIdsAtom = atom((get) => get(panelsAtom).sub.panelIds);
export const mainActivePanelAtom = atom((get) => activePanelOf(get(panelsAtom), 'main'));
export const subActivePanelAtom = atom((get) => activePanelOf(get(panelsAtom), 'sub'));
export const focusedPaneAtom = atom((get) => get(panelsAtom).focusedPane);
export const activePanelAtom = atom((get) => activePanelOf(get(panelsAtom), get(focusedPaneAtom)));
export const activePanelIdAtom = atom((get) => get(activePanelAtom)?.id ?? null);
export const isSplitViewAtom = atom((get) => get(subPanelIdsAtom).length > 0);
export const hasNoPanelsAtom = atom((get) => get(panelMapAtom).size === 0);
export const visiblePanelIdsAtom = atom((get) =>
  [get(mainActivePanelAtom), get(subActivePanelAtom)].flatMap((panel) => panel?.id ?? []),
);

/** Grows with every panel that is opened or asked for again. */
export const panelOpeningsAtom = atom(0);

export const SPLIT_GUIDE_PANEL_ID = 'split-guide';

/** A file's panel is known by its path, so that a file opens once. */
export function filePanel(filePath: string): Panel<'file'> {
  return { id: filePath, type: 'file', filePath };
}

/**
 * Opens the panel in the focused pane. One that is open already comes to the front as it is, with all that was typed
 * into it.
 */
export function openPanel(panel: Panel): void {
  openPanelInPane({ panel, targetPane: findPaneByPanelId(panel.id) ?? pageStore.get(focusedPaneAtom) });
}

interface PanelOpening {
  panel: Panel;
  targetPane: PaneId;
  /** What an open panel holds gives way to what this one does. */
  replacesState?: boolean;
}

export function openPanelInPane({ panel, targetPane, replacesState = false }: PanelOpening): void {
  change((panels) => {
    const opened = replacesState ? panel : (panels.panelMap.get(panel.id) ?? panel);
    const panelMap = new Map(panels.panelMap).set(panel.id, opened);
    return place({ ...panels, panelMap }, panel.id, targetPane);
  });
  pageStore.set(panelOpeningsAtom, (openings) => openings + 1);
}

export function closePanel(panelId: string): void {
  change((panels) => withoutPanel(panels, panelId));
}

export function clearPanels(): void {
  change(() => noPanels);
}

export function setPanels(panels: Panels): void {
  change(() => panels);
}

/** Changes what an open panel holds; of one that has closed nothing is left to change. */
export function updatePanel<Type extends PanelType>(
  { id, type }: { id: string; type: Type },
  changes: Partial<PanelStates[Type]>,
): void {
  change((panels) => {
    const panel = panels.panelMap.get(id);
    if (panel?.type !== type) return panels;
    return { ...panels, panelMap: new Map(panels.panelMap).set(id, { ...panel, ...changes }) };
  });
}

/** The other one takes its place among the tabs, unless it is open already. */
export function replacePanel(panelId: string, panel: Panel): void {
  change((panels) => {
    if (!panels.panelMap.has(panelId)) return panels;
    if (panels.panelMap.has(panel.id)) return withoutPanel(panels, panelId);
    const rename = (id: string) => (id === panelId ? panel.id : id);
    const inPane = ({ panelIds, activePanelId }: Pane): Pane => ({
      panelIds: panelIds.map(rename),
      activePanelId: activePanelId && rename(activePanelId),
    });
    const panelMap = new Map(panels.panelMap).set(panel.id, panel);
    panelMap.delete(panelId);
    return { ...panels, panelMap, main: inPane(panels.main), sub: inPane(panels.sub) };
  });
}

export function setActivePanel(panelId: string): void {
  const pane = findPaneByPanelId(panelId);
  if (!pane) return;
  change((panels) => ({ ...panels, [pane]: { ...panels[pane], activePanelId: panelId }, focusedPane: pane }));
}

export function setFocusedPane(focusedPane: PaneId): void {
  change((panels) => ({ ...panels, focusedPane }));
}

export interface PanelMove {
  panelId: string;
  targetPane: PaneId;
  /** Default: behind the active tab. */
  targetIndex?: number;
}

export function movePanelToPane({ panelId, targetPane, targetIndex }: PanelMove): void {
  change((panels) =>
    panels.panelMap.has(panelId) ? place(panels, panelId, targetPane, targetIndex) : panels,
  );
}

export function reorderPanePanels({ pane, panelIds }: { pane: PaneId; panelIds: readonly string[] }): void {
  change((panels) => ({ ...panels, [pane]: { ...panels[pane], panelIds } }));
}

/** Splits a single pane: the panel stands alone on its side, and the others go to the other one. */
export function splitMainPaneWithPanel(panel: Panel, side: PaneId = 'sub'): void {
  change((panels) => {
    const others = without(panels.main, panel.id);
    const alone = { panelIds: [panel.id], activePanelId: panel.id };
    const panelMap = new Map(panels.panelMap).set(panel.id, panel);
    return side === 'sub'
      ? { panelMap, main: others, sub: alone, focusedPane: side }
      : { panelMap, main: alone, sub: others, focusedPane: side };
  });
}

/** The dragged tab was dropped on the left half of its own pane. */
export function splitMainPaneFromDraggedPanel(panelId: string): void {
  const panel = pageStore.get(panelMapAtom).get(panelId);
  if (panel) splitMainPaneWithPanel(panel, 'main');
}

export function findPaneByPanelId(panelId: string): PaneId | undefined {
  const panels = pageStore.get(panelsAtom);
  return (['main', 'sub'] as const).find((pane) => panels[pane].panelIds.includes(panelId));
}

function change(make: (panels: Panels) => Panels): void {
  pageStore.set(panelsAtom, (panels) => withoutEmptyMainPane(withoutIdleGuide(make(panels))));
}

/** The guide holds a second pane open until something stands there. */
function withoutIdleGuide(panels: Panels): Panels {
  const isOfUse = panels.main.panelIds.length > 0 && panels.sub.panelIds.length === 1;
  return isOfUse || !panels.panelMap.has(SPLIT_GUIDE_PANEL_ID)
    ? panels
    : withoutPanel(panels, SPLIT_GUIDE_PANEL_ID);
}

/** A second pane never stands alone. */
function withoutEmptyMainPane(panels: Panels): Panels {
  if (panels.main.panelIds.length === 0)
    return { ...panels, main: panels.sub, sub: emptyPane, focusedPane: 'main' };
  return panels.sub.panelIds.length === 0 ? { ...panels, focusedPane: 'main' } : panels;
}

function place(panels: Panels, panelId: string, pane: PaneId, index?: number): Panels {
  const other = pane === 'main' ? 'sub' : 'main';
  const { panelIds, activePanelId } = panels[pane];
  const isThere = panelIds.includes(panelId);
  const place = index ?? (activePanelId === null ? 0 : panelIds.indexOf(activePanelId) + 1);
  return {
    ...panels,
    [other]: without(panels[other], panelId),
    [pane]: { panelIds: isThere ? panelIds : panelIds.toSpliced(place, 0, panelId), activePanelId: panelId },
    focusedPane: pane,
  };
}

export function withoutPanel(panels: Panels, panelId: string): Panels {
  const panelMap = new Map(panels.panelMap);
  panelMap.delete(panelId);
  return { ...panels, panelMap, main: without(panels.main, panelId), sub: without(panels.sub, panelId) };
}

/** The next tab follows an active one that leaves, or the last when there is none. */
function without(pane: Pane, panelId: string): Pane {
  const index = pane.panelIds.indexOf(panelId);
  if (index === -1) return pane;
  const panelIds = pane.panelIds.toSpliced(index, 1);
  if (pane.activePanelId !== panelId) return { ...pane, panelIds };
  return { panelIds, activePanelId: panelIds[index] ?? panelIds.at(-1) ?? null };
}

function activePanelOf({ panelMap, ...panes }: Panels, pane: PaneId): Panel | null {
  const { activePanelId } = panes[pane];
  return (activePanelId !== null && panelMap.get(activePanelId)) || null;
}
