import { expect, test, vi } from 'vitest';
import { runWorkspaceStartup } from './run-workspace-startup.ts';

const { stop, start, fail } = vi.hoisted(() => {
  const stop = vi.fn();
  const fail = () => {
    throw new Error('broken');
  };
  return { stop, start: vi.fn(() => stop), fail };
});
vi.mock('./workspace-starters.ts', () => ({ workspaceStarters: [start, fail, start] }));

test('what fails to start keeps nothing else from starting, and all that started ends', () => {
  const end = runWorkspaceStartup();
  expect(start).toHaveBeenCalledTimes(2);
  end();
  end();
  expect(stop).toHaveBeenCalledTimes(2);
});
