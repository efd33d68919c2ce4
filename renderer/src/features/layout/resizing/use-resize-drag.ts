import { type MouseEvent as ReactMouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

export interface ResizeDragOptions {
  onStart?: (event: MouseEvent) => void;
  onMove: (event: MouseEvent) => void;
  /** The button was released. */
  onEnd?: (event: MouseEvent) => void;
  /** The drag was taken away: the window lost the focus, or the dragged part has gone. */
  onCancel?: () => void;
  cursor?: string;
  preventDefault?: boolean;
}

/**
 * Follows the pointer from a press until its release, also over content that would take it for itself: a
 * sheet without looks lies above everything meanwhile.
 */
export function useResizeDrag(options: ResizeDragOptions) {
  const latest = useRef(options);
  useLayoutEffect(() => {
    latest.current = options;
  });
  const stop = useRef<(event?: MouseEvent) => void>(undefined);
  const [isDragging, setIsDragging] = useState(false);

  useEffect(() => () => stop.current?.(), []);

  const startDrag = ({ nativeEvent: press, currentTarget }: ReactMouseEvent) => {
    const view = currentTarget.ownerDocument.defaultView;
    if (press.button !== 0 || stop.current || !view) return;
    if (latest.current.preventDefault !== false) press.preventDefault();

    const { body } = view.document;
    const { cursor, userSelect } = body.style;
    const overlay = coverWindow(view.document);
    const showCursor = () => {
      const wanted = latest.current.cursor ?? cursor;
      overlay.style.cursor = wanted;
      body.style.cursor = wanted;
    };
    showCursor();
    body.style.userSelect = 'none';

    const listeners = new AbortController();
    const { signal } = listeners;
    stop.current = (event) => {
      stop.current = undefined;
      listeners.abort();
      overlay.remove();
      Object.assign(body.style, { cursor, userSelect });
      setIsDragging(false);
      if (event) latest.current.onEnd?.(event);
      else latest.current.onCancel?.();
    };
    const cancel = () => stop.current?.();
    const move = (event: MouseEvent) => {
      if ((event.buttons & 1) === 0) return stop.current?.(event);
      if (latest.current.preventDefault !== false) event.preventDefault();
      showCursor();
      // At once, so that the edge stands under the pointer in this frame and not in the next.
      flushSync(() => latest.current.onMove(event));
    };
    view.addEventListener('mousemove', move, { signal, capture: true });
    view.addEventListener('mouseup', (event) => event.button === 0 && stop.current?.(event), {
      signal,
      capture: true,
    });
    view.addEventListener('blur', cancel, { signal });
    view.document.addEventListener('visibilitychange', () => view.document.hidden && cancel(), { signal });

    setIsDragging(true);
    try {
      latest.current.onStart?.(press);
    } catch (error) {
      cancel();
      throw error;
    }
  };

  return { isDragging, startDrag, stopDrag: (event?: MouseEvent) => stop.current?.(event) };
}

function coverWindow(document: Document): HTMLElement {
  const overlay = document.createElement('div');
  overlay.dataset.ui = 'resize-drag.overlay';
  overlay.ariaHidden = 'true';
  overlay.style.cssText =
    'position: fixed; inset: 0; z-index: 2147483647; user-select: none; -webkit-app-region: no-drag';
  document.body.append(overlay);
  return overlay;
}
