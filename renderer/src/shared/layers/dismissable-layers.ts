import { atom } from 'jotai';
import type { RefObject } from 'react';

export type OutsideEvent = 'mousedown' | 'pointerdown';

export interface DismissableLayer {
  readonly id: string;
  readonly layerRef: RefObject<Element | null>;
  /** Further elements that count as inside, such as the button that opened the overlay. */
  readonly additionalInsideRefs: readonly RefObject<Element | null>[];
  readonly closeOnEscape: boolean;
  readonly closeOnOutsideClick: boolean;
  /** A press inside an element that matches one of these is never an outside press. */
  readonly ignoreSelectors: readonly string[];
  readonly outsideEvent: OutsideEvent;
  readonly onDismiss: () => void;
}

const entriesAtom = atom<readonly DismissableLayer[]>([]);

const registerLayerAtom = atom(null, (get, set, layer: DismissableLayer) => {
  const others = get(entriesAtom).filter(({ id }) => id !== layer.id);
  const firstInside = others.findIndex((other) => contains(layer, other.layerRef.current));
  set(entriesAtom, others.toSpliced(firstInside === -1 ? others.length : firstInside, 0, layer));
});

const updateLayerAtom = atom(null, (get, set, layer: DismissableLayer) => {
  set(
    entriesAtom,
    get(entriesAtom).map((entry) => (entry.id === layer.id ? layer : entry)),
  );
});

const unregisterLayerAtom = atom(null, (get, set, id: string) => {
  set(
    entriesAtom,
    get(entriesAtom).filter((entry) => entry.id !== id),
  );
});

const clearLayersAtom = atom(null, (_get, set) => set(entriesAtom, []));

/** The page's open overlays, the topmost last. Only the topmost answers Escape and outside presses. */
export const dismissableLayerAtoms = {
  entriesAtom,
  registerLayerAtom,
  updateLayerAtom,
  unregisterLayerAtom,
  clearLayersAtom,
};

function contains(layer: DismissableLayer, element: Element | null): boolean {
  return element !== null && (layer.layerRef.current?.contains(element) ?? false);
}
