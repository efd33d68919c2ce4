import type { Editor } from '@tiptap/core';
import { type RefObject, useLayoutEffect, useRef, useState } from 'react';

/** Calls `measure` in the next frame whenever the text, the selection or the view has changed. */
export function useEditorMeasures<Measures>(
  editor: Editor,
  scrollContainerRef: RefObject<HTMLElement | null>,
  measure: (editor: Editor, scrollContainer: HTMLElement) => Measures | null,
): Measures | null {
  const [measures, setMeasures] = useState<Measures | null>(null);
  const measureSoonRef = useRef(() => {});

  useLayoutEffect(() => {
    let frame = 0;
    const measureNow = () => {
      const container = scrollContainerRef.current;
      const next = container && measure(editor, container);
      setMeasures((known) => (JSON.stringify(known) === JSON.stringify(next) ? known : next));
    };
    const measureSoon = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(measureNow);
    };
    const measureAfterScroll = ({ target }: Event) => {
      if (target instanceof Node && target.contains(editor.view.dom)) measureSoon();
    };
    measureSoonRef.current = measureSoon;
    editor.on('transaction', measureSoon);
    window.addEventListener('scroll', measureAfterScroll, { capture: true, passive: true });
    const sizes = new ResizeObserver(measureSoon);
    sizes.observe(editor.view.dom);
    if (scrollContainerRef.current) sizes.observe(scrollContainerRef.current);
    return () => {
      cancelAnimationFrame(frame);
      editor.off('transaction', measureSoon);
      window.removeEventListener('scroll', measureAfterScroll, { capture: true });
      sizes.disconnect();
    };
  }, [editor, scrollContainerRef, measure]);

  // Each rendering may have changed the size of the page.
  useLayoutEffect(() => measureSoonRef.current());

  return measures;
}
