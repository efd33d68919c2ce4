/*
 * Shows which file the next question is to change, as held in the composer, and lets that target
 * be dropped before sending.
 */
import { useAtomValue } from 'jotai';
import { FilePen } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { type ComposerKey, composers } from '#renderer/features/composer/composer.ts';
import { ContextStrip, excerptOf } from './context-strip.tsx';

/** The created file, or the part of it, that the question asks to change. */
export function FileContextPreview({ contextKey }: { contextKey: ComposerKey }) {
  const { t } = useTranslation('chat');
  const composer = composers[contextKey];
  const context = useAtomValue(composer.fileContextAtom);
  if (!context) return null;
  const { target, selectedContent } = context;
  return (
    <ContextStrip
      icon={<FilePen size={16} aria-hidden="true" />}
      title={t('fileRevisionTarget', { label: target.label })}
      removeLabel={t('fileRevisionRemove')}
      onRemove={() => {
        // Clearing the target removes this strip along with the button just pressed, which would
        // lose the focus, so the question field is asked to take it.
        composer.clearFileContext();
        composer.requestFocus();
      }}
      quote={excerptOf(selectedContent)}
    />
  );
}
