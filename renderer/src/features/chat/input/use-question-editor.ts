import { Document } from '@tiptap/extension-document';
import { Paragraph } from '@tiptap/extension-paragraph';
import { Text } from '@tiptap/extension-text';
import { Placeholder, UndoRedo } from '@tiptap/extensions';
import { type Editor, useEditor } from '@tiptap/react';
import { useEffect, useLayoutEffect, useRef } from 'react';
import type { Composer } from '#renderer/features/composer/composer.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { focusEditor } from '#renderer/shared/keyboard/focus-editor.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { fromEditorContent, toEditorContent, toNode } from './editor-content.ts';
import { FileTagNode } from './file-tag-node.tsx';
import { startTag } from './tag-query.ts';

interface QuestionEditorOptions {
  composer: Composer;
  id?: string;
  /** Its name for screen readers. */
  label: string;
  placeholder: string;
  /** Returns whether it has handled the key. Not called while a syllable is being composed. */
  onKeyDown(event: KeyboardEvent): boolean;
  onPasteImages(images: File[]): void;
  /** Called when the text or the cursor position has changed. */
  onChange(editor: Editor): void;
}

/** Creates the editor for a question, which is kept in sync with the composer. */
export function useQuestionEditor(options: QuestionEditorOptions): Editor {
  const { composer, id, placeholder } = options;
  const latest = useRef(options);
  useLayoutEffect(() => {
    latest.current = options;
  });

  const editor = useEditor(
    {
      extensions: [
        Document,
        Paragraph,
        Text,
        FileTagNode,
        UndoRedo,
        Placeholder.configure({ placeholder: () => latest.current.placeholder }),
      ],
      content: toEditorContent(pageStore.get(composer.documentAtom)),
      editorProps: {
        attributes: () => ({
          role: 'textbox',
          'aria-multiline': 'true',
          'aria-label': latest.current.label,
          'aria-placeholder': latest.current.placeholder,
          ...(id && { id }),
        }),
        handleKeyDown: (view, event) => {
          // While a Korean syllable is being composed, Enter only completes it. Some systems report this only by the
          // key code 229.
          if (event.isComposing || view.composing || event.keyCode === 229) return false;
          return latest.current.onKeyDown(event);
        },
        handlePaste: (view, { clipboardData }) => {
          // Office programs copy text together with a picture of it.
          const text = clipboardData?.getData('text/plain');
          // The field has no tables; as text the cells stay apart.
          if (text && /<table/i.test(clipboardData?.getData('text/html') ?? '')) return view.pasteText(text);
          if (text) return false;
          const images = [...(clipboardData?.files ?? [])].filter(({ type }) => type.startsWith('image/'));
          if (images.length > 0) latest.current.onPasteImages(images);
          return images.length > 0;
        },
        // The frame around the editor handles dropped files.
        handleDOMEvents: { drop: (_view, event) => event.dataTransfer?.types.includes('Files') ?? false },
      },
      onTransaction: ({ editor: changed }) => latest.current.onChange(changed),
    },
    [composer],
  );

  useEffect(() => keepInStep(editor, composer), [editor, composer]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the editor shows a new placeholder only after an update.
  useEffect(() => editor.setOptions(), [editor, placeholder]);
  return editor;
}

/** Keeps the editor and the composer in sync in both directions. */
function keepInStep(editor: Editor, composer: Composer): () => void {
  let written = pageStore.get(composer.documentAtom);
  const write = () => {
    written = fromEditorContent(editor.getJSON());
    composer.setDocument(written);
  };
  const read = () => {
    const document = pageStore.get(composer.documentAtom);
    if (document === written) return;
    written = document;
    editor.commands.setContent(toEditorContent(document), { emitUpdate: false });
  };
  const takeTags = () => {
    const tags = pageStore.get(composer.pendingTagsAtom);
    if (tags.length === 0) return;
    composer.clearPendingTags();
    editor.commands.insertContent(tags.flatMap((tag) => [toNode(tag), toNode(' ')]));
  };
  const fulfilWish = () => {
    const wish = pageStore.get(composer.wishAtom);
    if (!wish || !editor.view.dom.checkVisibility()) return;
    composer.clearWish();
    if (wish === 'fileTag') startTag(editor);
    else {
      if (wish === 'focusEnd') editor.commands.setTextSelection(editor.state.doc.content.size);
      focusEditor(editor);
    }
  };
  // A hidden field takes no focus, and has a size once it is shown.
  const sizes = new ResizeObserver(fulfilWish);
  sizes.observe(editor.view.dom);
  read();
  takeTags();
  fulfilWish();
  editor.on('update', write);
  return joinStops([
    () => editor.off('update', write),
    () => sizes.disconnect(),
    pageStore.sub(composer.documentAtom, read),
    pageStore.sub(composer.pendingTagsAtom, takeTags),
    pageStore.sub(composer.wishAtom, fulfilWish),
  ]);
}
