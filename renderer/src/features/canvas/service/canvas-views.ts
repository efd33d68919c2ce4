import { type Atom, atom } from 'jotai';
import type { CanvasViewState } from './contract.ts';

/** Every canvas that is open, by its id. The canvas service writes it. */
export const canvasViewsAtom = atom<ReadonlyMap<number, CanvasViewState>>(new Map());

const views = new Map<number, Atom<CanvasViewState | null>>();

/** One canvas alone; null until it is opened. */
export function canvasView(canvasId: number): Atom<CanvasViewState | null> {
  const known = views.get(canvasId);
  if (known) return known;
  const view = atom((get) => get(canvasViewsAtom).get(canvasId) ?? null);
  views.set(canvasId, view);
  return view;
}
