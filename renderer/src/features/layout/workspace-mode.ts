import { atom } from 'jotai';

export type WorkspaceMode = 'chat' | 'code';

/** What the window is for: documents and questions at first. */
export const workspaceModeAtom = atom<WorkspaceMode>('chat');
