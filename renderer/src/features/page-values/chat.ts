import { atom } from 'jotai';

/** The conversation on view; null is a new one that has no id yet. */
export const viewingChatIdAtom = atom<string | null>(null);

/** The conversation whose answer streams in, or was streamed last. */
export const streamingChatIdAtom = atom<string | null>(null);

/** "request": sent, no answer yet; "syncing": the answer is complete, its run not yet finished. */
export const chatStatusAtom = atom<'request' | 'streaming' | 'syncing' | 'idle'>('idle');
