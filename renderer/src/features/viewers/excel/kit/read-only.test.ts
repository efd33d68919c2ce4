// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest';
import { isReadingCommand, keepFromEditing } from './read-only.ts';

// The kit itself needs a canvas.
vi.mock('@univerjs/presets', () => ({ CustomCommandExecutionError: Error }));

// Blocked words are looked for anywhere in the id, whatever the case of its letters: 'address'
// fails because it contains 'add'. An id with move-selection passes although 'move' is blocked,
// while move-range does not.
test.each([
  ['sheet.command.scroll-view', true],
  ['sheet.command.move-selection', true],
  ['sheet.command.move-selection-enter-tab', true],
  ['sheet.operation.set-selections', true],
  ['univer.command.copy', true],
  ['ui.operation.open-find-dialog', true],
  ['ui.operation.open-replace-dialog', false],
  ['sheet.mutation.set-range-values', false],
  ['sheet.operation.set-cell-edit-visible', false],
  ['sheet.command.move-range', false],
  ['Sheet.Command.Delete-Range', false],
  ['address', false],
])('%s passes: %s', (id, passes) => {
  expect(isReadingCommand(id)).toBe(passes);
});

const container = document.createElement('div');
document.body.append(container);
afterEach(() => container.replaceChildren());

test('nothing that types or edits reaches the grid; moving, copying and chords do', () => {
  const cell = container.appendChild(document.createElement('span'));
  const reached: string[] = [];
  for (const type of ['keydown', 'paste', 'dblclick', 'compositionstart']) {
    // These listeners sit below the container, so they hear only what its capturing listeners let
    // through. An event without a key is noted by its type.
    cell.addEventListener(type, (event) => reached.push((event as KeyboardEvent).key ?? type));
  }
  using guard = keepFromEditing(container);
  // Returns false when the default was prevented, which works only because the event is
  // cancelable.
  const press = (init: KeyboardEventInit) =>
    cell.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, cancelable: true, ...init }));

  // No true among the results means that each of these keys was refused.
  expect(['a', 'Delete', 'F2', 'Enter', 'Process'].map((key) => press({ key }))).not.toContain(true);
  for (const type of ['paste', 'dblclick', 'compositionstart']) {
    expect(cell.dispatchEvent(new Event(type, { bubbles: true, cancelable: true }))).toBe(false);
  }
  expect(reached).toEqual([]);

  press({ key: 'ArrowDown' });
  press({ key: 'c', ctrlKey: true });
  press({ key: 'w', metaKey: true });
  expect(reached).toEqual(['ArrowDown', 'c', 'w']);

  guard[Symbol.dispose]();
  // The same key was refused above, so its arrival shows that disposing has removed the listeners.
  press({ key: 'a' });
  expect(reached).toContain('a');
});
