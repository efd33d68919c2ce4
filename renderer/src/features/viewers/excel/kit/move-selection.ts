import { MoveSelectionCommand } from '@univerjs/preset-sheets-core';
import { Direction, type FUniver } from '@univerjs/presets';

const directions: Record<string, Direction> = {
  ArrowUp: Direction.UP,
  ArrowRight: Direction.RIGHT,
  ArrowDown: Direction.DOWN,
  ArrowLeft: Direction.LEFT,
};

/** The arrow keys lead from cell to cell, with Ctrl or Command to the end of what is filled in. */
export function moveSelection(api: FUniver, event: KeyboardEvent): void {
  const direction = directions[event.key];
  // The kit handles these keys only with its cell editor, which is turned off.
  if (direction === undefined || event.altKey || event.shiftKey) return;
  event.preventDefault();
  const jumpOver = event.ctrlKey || event.metaKey ? 1 : 0;
  void api.executeCommand(MoveSelectionCommand.id, { direction, jumpOver });
}
