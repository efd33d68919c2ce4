/*
 * Keeps the layout size of the element that receives `ref` in state, starting at 0 by 0 until one
 * is attached.
 */
import { type RefCallback, useCallback, useState } from 'react';

export interface Size {
  width: number;
  height: number;
}

/** Measures an element, and again whenever its size changes. */
export function useMeasuredSize(): { ref: RefCallback<HTMLElement>; size: Size } {
  const [size, setSize] = useState<Size>({ width: 0, height: 0 });
  const ref = useCallback((element: HTMLElement | null) => {
    if (!element) return;
    const measure = () => {
      const { offsetWidth: width, offsetHeight: height } = element;
      // Returning the known object lets React skip a render when the size is the same.
      setSize((known) => (known.width === width && known.height === height ? known : { width, height }));
    };
    measure();
    const sizes = new ResizeObserver(measure);
    sizes.observe(element);
    return () => sizes.disconnect();
  }, []);
  return { ref, size };
}
