/*
 * Subscribes to the canvas selection held in a composer and draws it as a removable strip, or
 * nothing while there is none. The controller reads the same atom on sending.
 */
import { useAtomValue } from 'jotai';
import { NotebookPen } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { type ComposerKey, composers } from '#renderer/features/composer/composer.ts';
import { ContextStrip, excerptOf } from './context-strip.tsx';

/** The part of a canvas that the question is about. */
export function CanvasContextPreview({ contextKey }: { contextKey: ComposerKey }) {
  // Looks its keys up in the default namespace, not in 'chat' as FileContextPreview does.
  const { t } = useTranslation();
  const composer = composers[contextKey];
  const context = useAtomValue(composer.canvasContextAtom);
  if (!context) return null;
  return (
    <ContextStrip
      icon={<NotebookPen size={16} aria-hidden="true" />}
      title={context.title || t('canvas.selectedContext')}
      removeLabel={t('close')}
      onRemove={composer.clearCanvasContext}
      quote={excerptOf(context.selectedContent) || t('canvas.emptySelection')}
    />
  );
}
