import { atom } from 'jotai';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { PaneId } from '../panels.ts';
import styles from './tab-drag-image.module.css';

export interface PanelTabDragItem {
  panelId: string;
  sourcePane: PaneId;
}

/** The tab that is dragged. What takes it goes by this, since the drag's own data can be read only at the drop. */
export const panelTabDragItemAtom = atom<PanelTabDragItem | null>(null);

export function startTabDrag(data: DataTransfer, item: PanelTabDragItem): void {
  data.setData('application/x-torvan-app-panel-tab', JSON.stringify(item));
  data.effectAllowed = 'move';
  pageStore.set(panelTabDragItemAtom, item);
}

export function endTabDrag(): void {
  pageStore.set(panelTabDragItemAtom, null);
}

/** A tab's icon and its name, out of sight; whoever drags it takes it away again. */
export function createTabDragImage(icon: Element | null, label: string): HTMLElement {
  const image = document.createElement('div');
  image.className = styles.image ?? '';
  if (icon) image.append(icon.cloneNode(true));
  const name = document.createElement('span');
  name.textContent = label;
  image.append(name);
  document.body.append(image);
  return image;
}
