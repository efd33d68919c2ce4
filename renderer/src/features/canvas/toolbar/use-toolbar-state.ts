import type { Editor } from '@tiptap/core';
import { useRef, useSyncExternalStore } from 'react';
import { redoDepth, undoDepth } from '../sync/undo.ts';

export type ToolbarState = ReturnType<typeof readToolbarState>;

/** What the toolbar's buttons show for the position of the caret. */
function readToolbarState(editor: Editor) {
  return {
    canUndo: undoDepth(editor.state) > 0,
    canRedo: redoDepth(editor.state) > 0,
    headingLevel: [1, 2, 3].find((level) => editor.isActive('heading', { level })) ?? 0,
    isBold: editor.isActive('bold'),
    isItalic: editor.isActive('italic'),
    isStrike: editor.isActive('strike'),
    isCode: editor.isActive('code'),
    isLink: editor.isActive('link'),
    isCodeBlock: editor.isActive('codeBlock'),
    isBlockquote: editor.isActive('blockquote'),
    isBulletList: editor.isActive('bulletList'),
    isOrderedList: editor.isActive('orderedList'),
    isTaskList: editor.isActive('taskList'),
    isTableActive: editor.isActive('table'),
  };
}

export function useToolbarState(editor: Editor): ToolbarState {
  const known = useRef<ToolbarState | null>(null);
  const subscribe = (changed: () => void) => {
    editor.on('transaction', changed);
    return () => {
      editor.off('transaction', changed);
    };
  };
  // Returns the same object if nothing has changed, so that most keys don't render the toolbar again.
  const read = () => {
    const state = readToolbarState(editor);
    const isSame = known.current && JSON.stringify(state) === JSON.stringify(known.current);
    if (!isSame) known.current = state;
    return known.current as ToolbarState;
  };
  return useSyncExternalStore(subscribe, read);
}
