import { type MouseEvent, type ReactNode, useRef } from 'react';
import { LanguageSelector } from '#renderer/shared/components/controls/language-selector.tsx';
import { TorvanMarkIcon } from '#renderer/shared/components/icons/torvan-mark-icon.tsx';
import styles from './auth-screen.module.css';
import { useFirstFocus } from './use-first-focus.ts';

interface AuthScreenProps {
  title: string;
  children: ReactNode;
}

/** The frame of every screen, which keeps the headings at the same place. */
export function AuthScreen({ title, children }: AuthScreenProps) {
  const contentRef = useRef<HTMLDivElement>(null);
  useFirstFocus(contentRef);
  const hasBeenPressedRef = useRef(false);
  /** Ignores the second click of a double click that began on the previous screen. */
  const ignoreStrayPress = (event: MouseEvent) => {
    if (event.detail <= 1) hasBeenPressedRef.current = true;
    if (hasBeenPressedRef.current) return;
    event.preventDefault();
    event.stopPropagation();
  };

  return (
    <main className={styles.screen} onMouseDownCapture={ignoreStrayPress} onClickCapture={ignoreStrayPress}>
      <LanguageSelector className={styles.language} />
      <div ref={contentRef} className={styles.content}>
        <TorvanMarkIcon size={32} className={styles.mark} />
        <h1 tabIndex={-1} className={styles.title}>
          {title}
        </h1>
        {children}
      </div>
    </main>
  );
}
