import { useAtomValue } from 'jotai';
import { NotebookPen, X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { type ComposerKey, composers } from '#renderer/features/composer/composer.ts';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import styles from './composer.module.css';

const MAX_LENGTH = 120;

/** The part of a canvas that the question is about. */
export function CanvasContextPreview({ contextKey }: { contextKey: ComposerKey }) {
  const { t } = useTranslation();
  const composer = composers[contextKey];
  const context = useAtomValue(composer.canvasContextAtom);
  if (!context) return null;
  return (
    <div className={styles.canvas}>
      <NotebookPen size={16} aria-hidden="true" />
      <strong>{context.title || t('canvas.selectedContext')}</strong>
      <IconButton label={t('close')} icon={<X size={14} />} onClick={composer.clearCanvasContext} />
      <p>“{quoteOf(context.selectedContent) || t('canvas.emptySelection')}”</p>
    </div>
  );
}

function quoteOf(selection: string): string {
  const text = selection.replace(/\s+/g, ' ').trim();
  return text.length > MAX_LENGTH ? `${text.slice(0, MAX_LENGTH)}...` : text;
}
