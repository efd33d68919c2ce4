import { useWindowKeys } from './use-window-keys.ts';

interface ArrowSelection<Value extends string> {
  values: readonly Value[];
  selected: Value | null;
  onSelect: (value: Value) => void;
  /** The keys that go back and forward. */
  keys: readonly [previous: string, next: string];
}

/** Arrow keys go round the values, wherever the focus is; in a text field they move the cursor. */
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
    // Before the choice: that may turn the option into a text field, which then takes the focus.
    document.querySelector<HTMLElement>(`[type="radio"][value="${value}"]`)?.focus();
    onSelect(value);
  });
}

/** From nothing, the first is the next and the last the previous one. */
function neighbour<Value>(values: readonly Value[], selected: Value | null, step: 1 | -1): Value | undefined {
  const index = selected === null ? -1 : values.indexOf(selected);
  if (index === -1) return values.at(step === 1 ? 0 : -1);
  return values.at((index + step) % values.length);
}

function isTextField(target: EventTarget | null): boolean {
  return target instanceof HTMLInputElement && target.type !== 'radio';
}
