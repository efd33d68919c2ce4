import { getDefaultStore } from 'jotai';
import { type DismissableLayer, dismissableLayerAtoms, type OutsideEvent } from './dismissable-layers.ts';

let remove: (() => void) | undefined;

/** Lets the topmost layer hear Escape and presses outside it. A second call gives the same remover. */
export function installDismissableLayerListeners(): () => void {
  if (remove) return remove;
  const listeners = new AbortController();
  const { signal } = listeners;
  document.addEventListener('mousedown', handlePress, { signal });
  document.addEventListener('pointerdown', handlePress, { signal });
  document.addEventListener('keydown', handleKeyDown, { signal, capture: true });
  remove = () => {
    if (signal.aborted) return;
    listeners.abort();
    remove = undefined;
    getDefaultStore().set(dismissableLayerAtoms.clearLayersAtom);
  };
  return remove;
}

function handlePress(event: MouseEvent): void {
  const layer = topmostLayer();
  const kind: OutsideEvent = event.type === 'pointerdown' ? 'pointerdown' : 'mousedown';
  if (!layer?.closeOnOutsideClick || layer.outsideEvent !== kind) return;
  if (event.target instanceof Element && !isInside(layer, event.target)) layer.onDismiss();
}

function handleKeyDown(event: KeyboardEvent): void {
  const layer = topmostLayer();
  // While Korean is being composed, Escape belongs to the input method.
  if (event.key !== 'Escape' || event.isComposing || !layer?.closeOnEscape) return;
  event.stopPropagation();
  layer.onDismiss();
}

function topmostLayer(): DismissableLayer | undefined {
  return getDefaultStore().get(dismissableLayerAtoms.entriesAtom).at(-1);
}

function isInside(layer: DismissableLayer, target: Element): boolean {
  return (
    layer.ignoreSelectors.some((selector) => target.closest(selector)) ||
    [layer.layerRef, ...layer.additionalInsideRefs].some((ref) => ref.current?.contains(target))
  );
}
