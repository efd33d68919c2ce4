import { Document } from '@tiptap/extension-document';
import { Paragraph } from '@tiptap/extension-paragraph';
import { Text } from '@tiptap/extension-text';
import { Placeholder, UndoRedo } from '@tiptap/extensions';
import { type Editor, useEditor } from '@tiptap/react';
import { useEffect, useLayoutEffect, useRef } from 'react';
import type { Composer } from '#renderer/features/composer/composer.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { fromEditorContent, toEditorContent, toNode } from './editor-content.ts';
import { FileTagNode } from './file-tag-node.tsx';
import { startTag } from './tag-query.ts';

interface QuestionEditorOptions {
  composer: Composer;
  id?: string;
  placeholder: string;
  /** Answers whether the key is used up. None comes while the input method still composes. */
  onKeyDown(event: KeyboardEvent): boolean;
  onPasteImages(images: File[]): void;
  /** The text or the caret has changed. */
  onChange(editor: Editor): void;
}

/** The field that a question is typed into, always in step with its composer. */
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
          'aria-label': latest.current.placeholder,
          ...(id && { id }),
        }),
        handleKeyDown: (view, event) => {
          // An Enter that ends a Korean syllable is none that sends. Some systems tell so by the code alone.
          if (event.isComposing || view.composing || event.keyCode === 229) return false;
          return latest.current.onKeyDown(event);
        },
        handlePaste: (view, { clipboardData }) => {
          // Cells and words of an office program come with a picture of themselves.
          const text = clipboardData?.getData('text/plain');
          // The field has no tables; as text the cells stay apart.
          if (text && /<table/i.test(clipboardData?.getData('text/html') ?? '')) return view.pasteText(text);
          if (text) return false;
          const images = [...(clipboardData?.files ?? [])].filter(({ type }) => type.startsWith('image/'));
          if (images.length > 0) latest.current.onPasteImages(images);
          return images.length > 0;
        },
        // Drops belong to the whole composer.
        handleDOMEvents: { drop: (_view, event) => event.dataTransfer?.types.includes('Files') ?? false },
      },
      onTransaction: ({ editor: changed }) => latest.current.onChange(changed),
    },
    [composer],
  );

  useEffect(() => keepInStep(editor, composer), [editor, composer]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the field shows a new one only when it is drawn again
  useEffect(() => editor.setOptions(), [editor, placeholder]);
  return editor;
}

/** What others write into the composer shows in the field, and what is typed stands in the composer. */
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
    if (!wish) return;
    composer.clearWish();
    if (wish === 'fileTag') startTag(editor);
    else {
      if (wish === 'focusEnd') editor.commands.setTextSelection(editor.state.doc.content.size);
      // The editor's command waits for a frame, and keys that come before it would be lost. A field that is about to be
      // shown can't be focused sooner.
      editor.view.focus();
      editor.commands.focus();
    }
  };
  read();
  takeTags();
  fulfilWish();
  editor.on('update', write);
  const ends = [
    pageStore.sub(composer.documentAtom, read),
    pageStore.sub(composer.pendingTagsAtom, takeTags),
    pageStore.sub(composer.wishAtom, fulfilWish),
  ];
  return () => {
    editor.off('update', write);
    for (const end of ends) end();
  };
}
