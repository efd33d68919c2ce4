import { atom } from 'jotai';

/** Chosen in the application's menu while the agent is on view, which opens it as soon as it can. */
export const codeFolderToOpenAtom = atom<string | null>(null);
