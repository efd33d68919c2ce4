import { Check } from 'lucide-react';
import type { ComponentProps, KeyboardEvent } from 'react';
import styles from './option-list.module.css';

export interface SelectOption<Value extends string = string> {
  label: string;
  value: Value;
}

interface OptionListProps<Value extends string> extends ComponentProps<'div'> {
  options: readonly SelectOption<Value>[];
  current: Value | undefined;
  onChoose: (value: Value) => void;
}

/** What a select offers while it is open. */
export function OptionList<Value extends string>({
  options,
  current,
  onChoose,
  ...rest
}: OptionListProps<Value>) {
  return (
    <div {...rest} role="listbox" tabIndex={-1} onKeyDown={moveFocus}>
      {options.map(({ value, label }) => (
        <button
          key={value}
          type="button"
          role="option"
          aria-selected={value === current}
          tabIndex={value === current ? 0 : -1}
          className={styles.option}
          onClick={() => onChoose(value)}
        >
          {label}
          {value === current && <Check size={14} aria-hidden="true" />}
        </button>
      ))}
    </div>
  );
}

/** The arrow keys walk through the options, round their ends. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const options = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="option"]')];
  const focused = options.findIndex((option) => option.matches(':focus'));
  options.at((focused + step) % options.length)?.focus();
}
