import { atom } from 'jotai';

/** A folder chosen in the application's menu, which the view of the coding agent opens as soon as it can. */
export const codeFolderToOpenAtom = atom<string | null>(null);
