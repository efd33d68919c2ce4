import type { Editor } from '@tiptap/core';
import { MessageCircleQuestionMark } from 'lucide-react';
import type { RefObject } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { useEditorMeasures } from '../page/use-editor-measures.ts';
import styles from './canvas-ask-bubble.module.css';

interface Props {
  editor: Editor;
  scrollContainerRef: RefObject<HTMLElement | null>;
  onAsk(): void;
}

const GAP = 8;

/** A button below the selection. It is placed within the scrolling area, so that it moves along. */
export function CanvasAskBubble({ editor, scrollContainerRef, onAsk }: Props) {
  const { t } = useTranslation();
  const place = useEditorMeasures(editor, scrollContainerRef, selectionEnd);
  if (!place) return null;
  return (
    <div className={styles.bubble} style={place}>
      <Button
        variant="ghost"
        // Leaves the focus and the selection in the editor.
        onMouseDown={(event) => event.preventDefault()}
        onClick={onAsk}
      >
        <MessageCircleQuestionMark size={16} aria-hidden="true" />
        {t('canvas.askTorvan')}
      </Button>
    </div>
  );
}

function selectionEnd({ state: { selection }, view }: Editor, container: HTMLElement) {
  if (selection.empty || view.composing) return null;
  const frame = container.getBoundingClientRect();
  const [start, end] = [view.coordsAtPos(selection.from), view.coordsAtPos(selection.to, -1)];
  const isOneLine = Math.abs(start.top - end.top) < 2;
  return {
    left: (isOneLine ? start.left : Math.min(start.left, end.left)) - frame.left + container.scrollLeft,
    top: end.bottom - frame.top + container.scrollTop + GAP,
  };
}
