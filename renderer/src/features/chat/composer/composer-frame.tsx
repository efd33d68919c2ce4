/*
 * Makes a question field a drop zone: the handlers check what is dragged, and a drop goes to
 * takeDropped with this frame's composer. The isOver state drives the overlay alone; each drop is
 * judged anew. While the group prompt has a reason to show, drops are refused and the field is
 * inert.
 */
import { useAtomValue } from 'jotai';
import { type DragEvent, type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { type ComposerKey, composers } from '#renderer/features/composer/composer.ts';
import { getInternalFileTreeDragData, hasFile } from '#renderer/features/project/file-tree-drag.ts';
import {
  groupPromptReasonAtom,
  ScopeGroupPromptOverlay,
} from '#renderer/features/scope-groups/scope-group-prompt-overlay.tsx';
import { typingArea } from '#renderer/shared/layers/typing-area.ts';
import { takeDropped } from '../input/take-dropped.ts';
import styles from './composer.module.css';

/** The frame of a question field. Files can be dropped anywhere on it. */
export function ComposerFrame({ contextKey, children }: { contextKey: ComposerKey; children: ReactNode }) {
  const { t } = useTranslation('chat');
  const [isOver, setIsOver] = useState(false);
  const isCovered = useAtomValue(groupPromptReasonAtom) !== null;
  const isTakeable = ({ dataTransfer }: DragEvent) =>
    !isCovered && (hasFile(dataTransfer) || getInternalFileTreeDragData(dataTransfer) !== undefined);

  // Serves dragenter and dragover alike, since the browser allows a drop where these are
  // cancelled.
  const accept = (event: DragEvent) => {
    if (!isTakeable(event)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
    setIsOver(true);
  };
  // Leaving also fires when the pointer moves onto a child. Its relatedTarget is then still inside
  // the frame, so the overlay stays instead of flickering.
  const leave = (event: DragEvent<HTMLElement>) => {
    if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setIsOver(false);
  };
  // Runs in the capture phase, before the drop handlers of the field inside. The overlay closes
  // first, even if nothing is taken.
  const take = (event: DragEvent) => {
    setIsOver(false);
    if (!isTakeable(event)) return;
    event.preventDefault();
    takeDropped(composers[contextKey], event.dataTransfer);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the buttons inside do the same without dragging.
    <div
      {...typingArea}
      data-chat-input-drop-frame=""
      className={`${styles.frame} ${styles[contextKey]}`}
      onDragEnter={accept}
      onDragOver={accept}
      onDragLeave={leave}
      onDropCapture={take}
    >
      <div inert={isCovered}>{children}</div>
      <ScopeGroupPromptOverlay />
      {isOver && (
        <div className={styles.drop}>
          <strong>{t('dropOverlayTitle')}</strong>
          <p>{t('dropOverlayDescription')}</p>
          <p>{t('dropOverlayImageDescription')}</p>
        </div>
      )}
    </div>
  );
}
