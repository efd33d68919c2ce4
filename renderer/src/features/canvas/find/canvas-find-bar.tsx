import { ChevronDown, ChevronUp, X } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { typingArea } from '#renderer/shared/layers/typing-area.ts';
import styles from './canvas-find-bar.module.css';
import type { CanvasFind } from './use-canvas-find.ts';

export function CanvasFindBar({ find }: { find: CanvasFind }) {
  const { t } = useTranslation();
  const { query, activeIndex, matchCount, moveMatch, closeFind, updateQuery, inputRef } = find;
  const keys: Record<string, (event: KeyboardEvent) => void> = {
    Enter: ({ shiftKey }) => moveMatch(shiftKey ? 'previous' : 'next'),
    ArrowDown: () => moveMatch('next'),
    ArrowUp: () => moveMatch('previous'),
    Escape: closeFind,
  };
  const handleKey = (event: KeyboardEvent) => {
    const act = keys[event.key];
    // Enter also ends the composition of a Korean syllable.
    if (!act || event.nativeEvent.isComposing) return;
    event.preventDefault();
    event.stopPropagation();
    act(event);
  };
  const isFound = matchCount > 0;
  return (
    <search {...typingArea} className={styles.bar}>
      <input
        ref={inputRef}
        aria-label={t('canvas.find.placeholder')}
        placeholder={t('canvas.find.placeholder')}
        value={query}
        onChange={({ currentTarget }) => updateQuery(currentTarget.value)}
        onKeyDown={handleKey}
      />
      <output data-found={isFound}>
        {query &&
          (isFound
            ? t('canvas.find.resultCount', { current: activeIndex + 1, total: matchCount })
            : t('canvas.find.noResults'))}
      </output>
      <IconButton
        label={t('canvas.find.previous')}
        icon={<ChevronUp size={16} />}
        disabled={!isFound}
        onClick={() => moveMatch('previous')}
      />
      <IconButton
        label={t('canvas.find.next')}
        icon={<ChevronDown size={16} />}
        disabled={!isFound}
        onClick={() => moveMatch('next')}
      />
      <IconButton label={t('canvas.find.close')} icon={<X size={16} />} onClick={closeFind} />
    </search>
  );
}
