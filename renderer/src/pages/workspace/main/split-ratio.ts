import { atom } from 'jotai';
import { SMALLEST_PANE } from '#renderer/features/layout/arrange-columns.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { keepLocally } from '#renderer/shared/storage/keep-locally.ts';

const STORAGE_KEY = 'splitViewRatio';

/** The main pane's share of the width that both panes have. */
export const splitRatioAtom = atom(readRatio());

export function setSplitRatio(ratio: number): void {
  pageStore.set(splitRatioAtom, clampRatio(ratio));
}

export function persistSplitRatio(): void {
  keepLocally(STORAGE_KEY, String(pageStore.get(splitRatioAtom)));
}

/** Where the divider stands when it is wanted at `x`; without room for two panes it may go anywhere. */
export function placeDivider(x: number, usableWidth: number): number {
  const smallest = usableWidth >= 2 * SMALLEST_PANE ? SMALLEST_PANE : 0;
  return Math.min(Math.max(x, smallest), usableWidth - smallest);
}

export function readRatio(): number {
  const ratio = Number(localStorage.getItem(STORAGE_KEY));
  return ratio > 0 && ratio < 1 ? clampRatio(ratio) : 0.5;
}

function clampRatio(ratio: number): number {
  return Math.min(Math.max(ratio, 0.1), 0.9);
}
