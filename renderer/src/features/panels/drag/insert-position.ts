export interface InsertPosition {
  /** Before which tab, or the number of tabs for the place behind the last. */
  slot: number;
  /** Where the line between the tabs stands, in the scrolled strip. */
  left: number;
}

/** The place between two tabs that lies nearest to the pointer. */
export function insertPositionAt(strip: HTMLElement, clientX: number): InsertPosition | undefined {
  const tabs = [...strip.querySelectorAll('[data-tab]')].map((tab) => tab.getBoundingClientRect());
  const last = tabs.at(-1);
  if (!last) return undefined;
  const found = tabs.findIndex(({ left, width }) => clientX < left + width / 2);
  const slot = found === -1 ? tabs.length : found;
  const edge = tabs[slot]?.left ?? last.right;
  return { slot, left: edge - strip.getBoundingClientRect().left + strip.scrollLeft };
}

/** The order once the tab stands in the slot, or nothing where it stands there already. */
export function reorder(
  panelIds: readonly string[],
  panelId: string,
  slot: number,
): readonly string[] | undefined {
  const from = panelIds.indexOf(panelId);
  const target = from < slot ? slot - 1 : slot;
  if (from === -1 || target === from) return undefined;
  return panelIds.toSpliced(from, 1).toSpliced(target, 0, panelId);
}
