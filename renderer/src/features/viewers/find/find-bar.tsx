import { ChevronDown, ChevronUp, X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { typingArea } from '#renderer/shared/layers/typing-area.ts';
import styles from './find-bar.module.css';

/** Searches for a text: from the start if there is no direction. An empty text ends the search. */
export interface Searchable {
  find(query: string, direction?: 'next' | 'previous'): void;
}

export interface Matches {
  current: number;
  total: number;
}

interface FindBarProps {
  view: Searchable;
  matches: Matches;
  onClose(): void;
}

/** Finds words in the document. */
export function FindBar({ view, matches, onClose }: FindBarProps) {
  const { t } = useTranslation(['viewers', 'common']);
  const [query, setQuery] = useState('');

  useEffect(() => view.find(query), [view, query]);
  useEffect(() => () => view.find(''), [view]);

  const handleKey = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter') view.find(query, event.shiftKey ? 'previous' : 'next');
    if (event.key !== 'Escape') return;
    event.stopPropagation();
    onClose();
  };

  return (
    <search {...typingArea} className={styles.bar}>
      <input
        // biome-ignore lint/a11y/noAutofocus: whoever opens it wants to write
        autoFocus
        aria-label={t('pdf.find')}
        placeholder={t('pdf.find')}
        value={query}
        onChange={({ currentTarget }) => setQuery(currentTarget.value)}
        onKeyDown={handleKey}
      />
      <output>{query && (matches.total > 0 ? t('pdf.matches', { ...matches }) : t('pdf.noMatches'))}</output>
      <IconButton
        label={t('pdf.findPrevious')}
        icon={<ChevronUp size={16} />}
        disabled={matches.total === 0}
        onClick={() => view.find(query, 'previous')}
      />
      <IconButton
        label={t('pdf.findNext')}
        icon={<ChevronDown size={16} />}
        disabled={matches.total === 0}
        onClick={() => view.find(query, 'next')}
      />
      <IconButton label={t('common:close')} icon={<X size={16} />} onClick={onClose} />
    </search>
  );
}
