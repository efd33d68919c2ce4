import { useWindowKeys } from './use-window-keys.ts';

interface ArrowSelection<Value extends string> {
  values: readonly Value[];
  selected: Value | null;
  onSelect: (value: Value) => void;
  /** The keys that go back and forward. */
  keys: readonly [previous: string, next: string];
}

/** Lets arrow keys change the selection wherever the focus is, except in text fields. */
export function useArrowSelection<Value extends string>({
  values,
  selected,
  onSelect,
  keys,
}: ArrowSelection<Value>): void {
  useWindowKeys((event) => {
    const step = ([-1, 1] as const)[keys.indexOf(event.key)];
    if (!step || isTextField(event.target)) return;
    event.preventDefault();
    const value = neighbour(values, selected, step);
    if (!value) return;
    // Before the selection changes, since the option may become a text field that takes the focus.
    document.querySelector<HTMLElement>(`[type="radio"][value="${value}"]`)?.focus();
    onSelect(value);
  });
}

/** Without a selection, the next value is the first one and the previous value the last one. */
function neighbour<Value>(values: readonly Value[], selected: Value | null, step: 1 | -1): Value | undefined {
  const index = selected === null ? -1 : values.indexOf(selected);
  if (index === -1) return values.at(step === 1 ? 0 : -1);
  return values.at((index + step) % values.length);
}

function isTextField(target: EventTarget | null): boolean {
  return target instanceof HTMLInputElement && target.type !== 'radio';
}
