import { type ReactNode, useId } from 'react';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { useIsSettled } from '#renderer/shared/use-is-settled.ts';
import styles from './question-bar.module.css';

interface QuestionBarProps {
  /** Its `data-ui` name is "embedded-browser." and this. */
  name: string;
  label: string;
  icon: ReactNode;
  /** The question. */
  children: ReactNode;
  allow: string;
  decline: string;
  onAnswer(isAllowed: boolean): void;
}

/** A question above the web page. It does not take the focus. */
export function QuestionBar({ name, label, icon, children, allow, decline, onAnswer }: QuestionBarProps) {
  const id = useId();
  const isSettled = useIsSettled();
  const answer = (isAllowed: boolean) => {
    if (isSettled()) onAnswer(isAllowed);
  };
  return (
    <div
      role="alertdialog"
      aria-label={label}
      aria-describedby={id}
      data-ui={`embedded-browser.${name}`}
      className={styles.bar}
    >
      {icon}
      <p id={id} role="alert">
        {children}
      </p>
      <Button size="small" data-ui="embedded-browser.decline" onClick={() => answer(false)}>
        {decline}
      </Button>
      <button
        type="button"
        data-ui="embedded-browser.allow"
        className={styles.allow}
        onClick={() => answer(true)}
      >
        {allow}
      </button>
    </div>
  );
}
