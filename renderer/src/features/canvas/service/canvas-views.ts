import { type Atom, atom } from 'jotai';
import type { CanvasViewState } from './contract.ts';

/** All open canvases by their ids. Only the canvas service changes this. */
export const canvasViewsAtom = atom<ReadonlyMap<number, CanvasViewState>>(new Map());

const views = new Map<number, Atom<CanvasViewState | null>>();

/** The state of one canvas; null until it is opened. */
export function canvasView(canvasId: number): Atom<CanvasViewState | null> {
  const known = views.get(canvasId);
  if (known) return known;
  const view = atom((get) => get(canvasViewsAtom).get(canvasId) ?? null);
  views.set(canvasId, view);
  return view;
}
