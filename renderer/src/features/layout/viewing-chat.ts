import { atom } from 'jotai';

/** The conversation on view; null is a new one that has no id yet. */
export const viewingChatIdAtom = atom<string | null>(null);
