/*
 * Draws the strip that names what a question refers to, and shortens the selected text its callers
 * quote there.
 */
import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import styles from './composer.module.css';

const MAX_LENGTH = 120;

interface ContextStripProps {
  icon: ReactNode;
  title: string;
  removeLabel: string;
  onRemove(): void;
  /** Shown in quotation marks. */
  quote?: string;
}

/** What the question is about, above its field. */
export function ContextStrip({ icon, title, removeLabel, onRemove, quote }: ContextStripProps) {
  return (
    <div className={styles.context}>
      {icon}
      <strong title={title}>{title}</strong>
      <IconButton label={removeLabel} icon={<X size={14} />} onClick={onRemove} />
      {quote && <p>“{quote}”</p>}
    </div>
  );
}

/**
 * Whitespace is collapsed before measuring: a text of 130 characters then becomes its first 120
 * plus three dots, while one of exactly 120 stays whole.
 */
export function excerptOf(selection: string): string {
  const text = selection.replace(/\s+/g, ' ').trim();
  return text.length > MAX_LENGTH ? `${text.slice(0, MAX_LENGTH)}...` : text;
}
