import { useSetAtom } from 'jotai';
import { useId, useLayoutEffect } from 'react';
import { type DismissableLayer, dismissableLayerAtoms } from './dismissable-layers.ts';

type LayerOptions = Pick<DismissableLayer, 'layerRef' | 'onDismiss'> &
  Partial<Omit<DismissableLayer, 'id'>> & { open: boolean };

/** Makes an overlay answer Escape and outside presses while it is open and on top. */
export function useDismissableLayer({ open, ...options }: LayerOptions): void {
  const id = useId();
  const register = useSetAtom(dismissableLayerAtoms.registerLayerAtom);
  const update = useSetAtom(dismissableLayerAtoms.updateLayerAtom);
  const unregister = useSetAtom(dismissableLayerAtoms.unregisterLayerAtom);

  const layer: DismissableLayer = {
    id,
    layerRef: options.layerRef,
    additionalInsideRefs: options.additionalInsideRefs ?? [],
    closeOnEscape: options.closeOnEscape ?? true,
    closeOnOutsideClick: options.closeOnOutsideClick ?? true,
    ignoreSelectors: options.ignoreSelectors ?? ['[data-ignore-outside-click]'],
    outsideEvent: options.outsideEvent ?? 'mousedown',
    onDismiss: options.onDismiss,
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: later options come through the update below.
  useLayoutEffect(() => {
    if (!open) return;
    register(layer);
    return () => unregister(id);
  }, [open, id, register, unregister]);

  // On every render, since the record is made anew each time; it keeps its place.
  useLayoutEffect(() => {
    if (open) update(layer);
  });
}
