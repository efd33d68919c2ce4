import type { Editor } from '@tiptap/core';
import { Sparkles } from 'lucide-react';
import { type RefObject, useLayoutEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import styles from './canvas-ask-bubble.module.css';

interface Props {
  editor: Editor;
  scrollContainerRef: RefObject<HTMLElement | null>;
  onAsk(): void;
}

const GAP = 8;

/** Stands below what is selected, in the coordinates of what scrolls, so that it moves along. */
export function CanvasAskBubble({ editor, scrollContainerRef, onAsk }: Props) {
  const { t } = useTranslation();
  const place = useSelectionEnd(editor, scrollContainerRef);
  if (!place) return null;
  return (
    <div className={styles.bubble} style={place}>
      <Button
        variant="ghost"
        // The editor keeps its selection.
        onMouseDown={(event) => event.preventDefault()}
        onClick={onAsk}
      >
        <Sparkles size={16} aria-hidden="true" />
        {t('canvas.askTorvan')}
      </Button>
    </div>
  );
}

function useSelectionEnd(editor: Editor, scrollContainerRef: RefObject<HTMLElement | null>) {
  const [place, setPlace] = useState<{ left: number; top: number } | null>(null);
  useLayoutEffect(() => {
    let frame = 0;
    const measure = () => {
      const container = scrollContainerRef.current;
      const { selection } = editor.state;
      if (!container || selection.empty || editor.view.composing) {
        setPlace(null);
        return;
      }
      const frameOf = container.getBoundingClientRect();
      const [start, end] = [
        editor.view.coordsAtPos(selection.from),
        editor.view.coordsAtPos(selection.to, -1),
      ];
      const isOneLine = Math.abs(start.top - end.top) < 2;
      setPlace({
        left: (isOneLine ? start.left : Math.min(start.left, end.left)) - frameOf.left + container.scrollLeft,
        top: end.bottom - frameOf.top + container.scrollTop + GAP,
      });
    };
    const measureSoon = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(measure);
    };
    measureSoon();
    editor.on('transaction', measureSoon);
    const sizes = new ResizeObserver(measureSoon);
    sizes.observe(editor.view.dom);
    return () => {
      cancelAnimationFrame(frame);
      editor.off('transaction', measureSoon);
      sizes.disconnect();
    };
  }, [editor, scrollContainerRef]);
  return place;
}
