/*
 * Puts together a question field: the drop frame, previews of what is attached, and the text input
 * with its buttons. One controller supplies the input with its handlers and flags, while the
 * previews get just the contextKey and read the composer's atoms themselves. Adding an attachment
 * therefore needs no props passed through here.
 */
import type { ReactNode } from 'react';
import type { ComposerKey, InputDocument } from '#renderer/features/composer/composer.ts';
import { ContextUsage } from '../context-usage/context-usage.tsx';
import { ChatInput } from '../input/chat-input.tsx';
import { ModelSelect } from '../models/model-select.tsx';
import { ViewedDocumentSwitch } from '../viewed-document/viewed-document-switch.tsx';
import { AttachedImagesStrip } from './attached-images-strip.tsx';
import { CanvasContextPreview } from './canvas-context-preview.tsx';
import { CanvasModeSwitch } from './canvas-mode-switch.tsx';
import { ComposerFrame } from './composer-frame.tsx';
import { FileContextPreview } from './file-context-preview.tsx';
import { useChatComposerController } from './use-chat-composer-controller.ts';

interface ComposerViewProps {
  contextKey: ComposerKey;
  placeholder: string;
  /** The id of the text field. */
  id?: string;
  /**
   * Left out, it counts as false: no conversation is looked up for the field, and sending does not
   * wait for the history.
   */
  includeHistoryLoading?: boolean;
  /**
   * Called for an accepted question after its attachments were removed, but skipped if the project
   * was switched while it was being sent.
   */
  afterSubmit?(): void;
  /** Gets the pinned tags after a question was sent. By default they stay in the field. */
  onRetain?(document: InputDocument): void;
  /** Shown between the attachments and the field. */
  children?: ReactNode;
}

/** A question field with its attachments. */
export function ComposerView({
  contextKey,
  placeholder,
  id,
  includeHistoryLoading,
  afterSubmit,
  onRetain,
  children,
}: ComposerViewProps) {
  // The controller must get the same contextKey as the previews below, or it would send and clear
  // the attachments of another field.
  const controller = useChatComposerController({ contextKey, includeHistoryLoading, afterSubmit });
  return (
    <ComposerFrame contextKey={contextKey}>
      <AttachedImagesStrip contextKey={contextKey} />
      <CanvasContextPreview contextKey={contextKey} />
      <FileContextPreview contextKey={contextKey} />
      {children}
      <ChatInput
        contextKey={contextKey}
        id={id}
        placeholder={placeholder}
        suggestion={controller.suggestion}
        onImagePaste={controller.handleImagePaste}
        onSubmit={controller.handleSubmit}
        onAbort={controller.abortStream}
        isChatProcesing={controller.isChatProcesing}
        isStopping={controller.isStopping}
        isSubmitDisabled={controller.isHistoryLoading || controller.isImageUploading}
        onLeave={controller.stopEditing}
        onRetain={onRetain}
      >
        {contextKey === 'chatWindow' && (
          <>
            <ViewedDocumentSwitch />
            <CanvasModeSwitch contextKey={contextKey} />
            <ContextUsage />
          </>
        )}
        <ModelSelect />
      </ChatInput>
    </ComposerFrame>
  );
}
