import { atom } from 'jotai';
import type {
  CitationNavigation,
  CitationTarget,
} from '#renderer/features/viewers/passage/citation-target.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { baseName } from '#renderer/shared/paths.ts';

export type PaneId = 'main' | 'sub';

/** One tab of a pane. What each type shows comes from the registry of panel types. */
export interface Panel {
  id: string;
  type: 'file' | 'canvas' | 'browser' | 'split-guide' | 'scheduled-jobs' | 'artifact-preview';
  /** Absent where its type names it. */
  label?: string;
  /** Of a file: relative to the project folder. */
  filePath?: string;
  /** Of a file: show the text that was taken out of it. */
  preferParsedText?: boolean;
  /** Of a file: what an answer cites in it, and the click that leads there as long as it goes on. */
  citation?: CitationTarget;
  navigation?: CitationNavigation;
  canvasId?: number;
  conversationId?: string | null;
  artifactId?: string;
  filename?: string;
  rootArtifactId?: string;
  /** Of an artifact: 1 when absent. */
  versionNumber?: number;
  versionNotice?: ArtifactVersionNotice;
  downloadUrl?: string;
}

/** One of the files that an answer made one after the other, each in place of the last. */
export interface ArtifactVersion {
  artifactId: string;
  filename: string;
  downloadUrl?: string;
  versionNumber: number;
}

/** What a panel says after it has changed to another version, and which one it offers. */
export type ArtifactVersionNotice =
  { kind: 'updated'; previous: ArtifactVersion } | { kind: 'previous'; latest: ArtifactVersion };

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

export const BROWSER_PANEL_ID = 'browser';
export const SPLIT_GUIDE_PANEL_ID = 'split-guide';
export const SCHEDULED_JOBS_PANEL_ID = 'scheduled-jobs';

export function canvasPanelId(canvasId: number): string {
  return `canvas:${canvasId}`;
}

/** A file's panel is known by its path, so that a file opens once. */
export function filePanel(filePath: string): Panel {
  return { id: filePath, type: 'file', label: baseName(filePath), filePath };
}

/** Brings the panel to the front where it is open already, else opens it in the focused pane. */
export function openPanel(panel: Panel): void {
  openPanelInPane({ panel, targetPane: findPaneByPanelId(panel.id) ?? pageStore.get(focusedPaneAtom) });
}

export function openPanelInPane({ panel, targetPane }: { panel: Panel; targetPane: PaneId }): void {
  change((panels) => {
    const panelMap = new Map(panels.panelMap).set(panel.id, panel);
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

/** Shows the panels as they once stood. */
export function restorePanels(panels: Panels): void {
  change(() => panels);
}

/** Changes what is known of an open panel. */
export function updatePanel(panelId: string, changes: Partial<Panel>): void {
  change((panels) => {
    const panel = panels.panelMap.get(panelId);
    if (!panel) return panels;
    return { ...panels, panelMap: new Map(panels.panelMap).set(panelId, { ...panel, ...changes }) };
  });
}

export function switchArtifactVersion(
  panelId: string,
  version: ArtifactVersion,
  versionNotice?: ArtifactVersionNotice,
): void {
  updatePanel(panelId, { ...version, label: version.filename, versionNotice });
}

export function dismissArtifactVersionNotice(panelId: string): void {
  updatePanel(panelId, { versionNotice: undefined });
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

const mouseEventsBlocksAtom = atom<ReadonlySet<symbol>>(new Set<symbol>());

/** False while something needs the pointer that pages inside this one would take for themselves. */
export const mouseEventsEnabledAtom = atom((get) => get(mouseEventsBlocksAtom).size === 0);

export function createMouseEventsBlockToken(name: string): symbol {
  return Symbol(name);
}

export function addMouseEventsBlock(token: symbol): void {
  pageStore.set(mouseEventsBlocksAtom, (tokens) => new Set(tokens).add(token));
}

export function removeMouseEventsBlock(token: symbol): void {
  pageStore.set(mouseEventsBlocksAtom, (tokens) => new Set([...tokens].filter((held) => held !== token)));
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
