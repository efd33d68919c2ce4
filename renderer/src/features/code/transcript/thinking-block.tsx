import { ChevronDown, ChevronRight } from 'lucide-react';
import { useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import styles from './steps.module.css';

/** Shows the agent's reasoning: open while it is being written, unless the user has opened or closed it. */
export function ThinkingBlock({ text, isLive }: { text: string; isLive: boolean }) {
  const { t } = useTranslation('code', { keyPrefix: 'thinking' });
  const textRef = useRef<HTMLParagraphElement>(null);
  const [choice, setChoice] = useState<boolean>();
  const isOpen = choice ?? isLive;
  const Chevron = isOpen ? ChevronDown : ChevronRight;

  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls with each new word.
  useLayoutEffect(() => {
    if (isLive && textRef.current) textRef.current.scrollTop = textRef.current.scrollHeight;
  }, [text, isLive, isOpen]);

  return (
    <div data-ui="code.thinking" data-live={isLive || undefined}>
      <button type="button" className={styles.step} aria-expanded={isOpen} onClick={() => setChoice(!isOpen)}>
        <Chevron size={12} className={styles.chevron} aria-hidden="true" />
        {t(isLive ? 'live' : 'done')}
      </button>
      {isOpen && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it may have to be scrolled.
        <p ref={textRef} tabIndex={0} className={`${styles.thought} ${isLive ? styles.live : ''}`}>
          {text}
        </p>
      )}
    </div>
  );
}
