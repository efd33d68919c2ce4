import { EditorContent } from '@tiptap/react';
import { useAtomValue } from 'jotai';
import { ArrowUp, AtSign, Plus, Square } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  type ComposerKey,
  composers,
  documentOf,
  type FileMeta,
  type InputDocument,
} from '#renderer/features/composer/composer.ts';
import { toTag } from '#renderer/features/composer/tag-paths.ts';
import { FilePickerDropdown } from '#renderer/features/document-sync/picker/file-picker-dropdown.tsx';
import type { FileListHandle } from '#renderer/features/document-sync/picker/file-tree-list.tsx';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import { focusEditor } from '#renderer/shared/keyboard/focus-editor.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { imageTypes } from './attach-images.ts';
import styles from './chat-input.module.css';
import { replaceTagQuery, startTag, tagQueryOf } from './tag-query.ts';
import { useQuestionEditor } from './use-question-editor.ts';

interface ChatInputProps {
  contextKey: ComposerKey;
  id?: string;
  placeholder: string;
  /** A question that Tab puts into the empty field, until Escape is pressed. */
  suggestion?: string;
  /** Shown beside the button to send. */
  children?: ReactNode;
  onImagePaste(images: File[]): void;
  /** Resolves to whether the question was accepted. */
  onSubmit(text: string): Promise<boolean>;
  onAbort(): void;
  /** Whether an answer is being written, which can be stopped. */
  isChatProcesing: boolean;
  /** Whether the answer has been asked to stop. */
  isStopping: boolean;
  isSubmitDisabled: boolean;
  /** Called for Escape. Returns whether it has handled the key. */
  onLeave?(): boolean;
  /** Gets the pinned tags after a question was sent. By default they stay in the field. */
  onRetain?(document: InputDocument): void;
}

/** The text field for questions, in which files can be tagged. */
export function ChatInput({
  contextKey,
  id,
  placeholder,
  suggestion,
  children,
  onImagePaste,
  onSubmit,
  onAbort,
  isChatProcesing,
  isStopping,
  isSubmitDisabled,
  onLeave,
  onRetain,
}: ChatInputProps) {
  const { t } = useTranslation('chat');
  const composer = composers[contextKey];
  const isEmpty = useAtomValue(composer.isEmptyAtom);
  const [tagQuery, setTagQuery] = useState<string>();
  const pickerRef = useRef<FileListHandle>(null);
  const [declined, setDeclined] = useState<string>();
  const offered = suggestion === declined ? undefined : suggestion;
  const filesRef = useRef<HTMLInputElement>(null);

  const submit = async () => {
    // Asks the composer itself, because on a busy machine the component may not have been updated since the last keys.
    if (composer.isEmpty() || isSubmitDisabled) return;
    const sent = pageStore.get(composer.documentAtom);
    const isAccepted = await onSubmit(pageStore.get(composer.userInputAtom));
    // Text that was typed while sending belongs to the next question.
    if (!isAccepted || pageStore.get(composer.documentAtom) !== sent) return;
    const retained = pinnedTags(sent);
    composer.setDocument(onRetain ? [[]] : retained);
    onRetain?.(retained);
  };

  /** Moves the focus to the field, because the button may be replaced by another. */
  const returnToField = () => focusEditor(editor);

  /** Returns whether the key was for the suggestion. */
  const answerSuggestion = ({ key, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent) => {
    const isPlain = !shiftKey && !ctrlKey && !altKey && !metaKey;
    if (offered === undefined || !isPlain || !composer.isEmpty()) return false;
    if (key === 'Tab') {
      composer.setDocument(documentOf(offered));
      composer.requestFocusAtEnd();
    } else if (key === 'Escape') setDeclined(offered);
    else return false;
    return true;
  };

  const editor = useQuestionEditor({
    composer,
    id,
    label: placeholder,
    placeholder:
      offered === undefined ? placeholder : t('promptSuggestionPlaceholder', { suggestion: offered }),
    onPasteImages: onImagePaste,
    onChange: (changed) => setTagQuery(changed.isFocused ? tagQueryOf(changed) : undefined),
    onKeyDown: (event) => {
      if (pickerRef.current?.handleKeyDown(event)) return true;
      if (event.key === 'Escape' && onLeave?.()) return true;
      if (answerSuggestion(event)) return true;
      if (event.key !== 'Enter') return false;
      if (event.shiftKey) return editor.commands.splitBlock();
      void submit();
      return true;
    },
  });

  return (
    <div>
      {tagQuery !== undefined && (
        <FilePickerDropdown
          ref={pickerRef}
          searchInput={tagQuery}
          onSelect={(path) => {
            const file = toTag(path);
            if (file) replaceTagQuery(editor, file);
          }}
          onClose={() => setTagQuery(undefined)}
        />
      )}
      <EditorContent editor={editor} className={styles.writing} />
      <div className={styles.foot}>
        <IconButton
          label={t('attachImage')}
          icon={<Plus size={16} />}
          onClick={() => {
            returnToField();
            filesRef.current?.click();
          }}
        />
        <input
          ref={filesRef}
          type="file"
          multiple
          hidden
          accept={imageTypes.join()}
          onChange={({ target }) => {
            onImagePaste([...(target.files ?? [])]);
            target.value = '';
          }}
        />
        <IconButton label={t('tagFile')} icon={<AtSign size={16} />} onClick={() => startTag(editor)} />
        <span className={styles.push} />
        {children}
        {isChatProcesing && (
          <button
            type="button"
            className={`${styles.send} ${styles.stop}`}
            aria-label={t('cancel')}
            aria-busy={isStopping || undefined}
            onClick={() => {
              returnToField();
              onAbort();
            }}
          >
            <Square size={12} fill="currentColor" aria-hidden="true" />
            {isStopping && (
              <span className={styles.atWork}>
                <Spinner size={14} />
              </span>
            )}
          </button>
        )}
        {(!isChatProcesing || !isEmpty) && (
          <button
            type="button"
            className={styles.send}
            aria-label={t('sendMessage')}
            disabled={isEmpty || isSubmitDisabled}
            onClick={() => {
              returnToField();
              void submit();
            }}
          >
            <ArrowUp size={16} aria-hidden="true" />
          </button>
        )}
      </div>
    </div>
  );
}

function pinnedTags(document: InputDocument): InputDocument {
  const isPinned = (part: string | FileMeta) => typeof part !== 'string' && part.isPinned;
  return [
    document
      .flat()
      .filter(isPinned)
      .flatMap((tag) => [tag, ' ']),
  ];
}
