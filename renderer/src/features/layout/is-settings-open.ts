import { atom } from 'jotai';
import { pageStore } from '#renderer/shared/page-store.ts';

export const isSettingsOpenAtom = atom(false);

export function openSettings(): void {
  pageStore.set(isSettingsOpenAtom, true);
}
