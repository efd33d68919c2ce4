import { atom } from 'jotai';
import { atomWithStorage, createJSONStorage } from 'jotai/utils';

export type WorkspaceMode = 'chat' | 'code';

/** What the window is for: documents and questions at first. A page that is loaded again goes on as it was. */
export const workspaceModeAtom = atomWithStorage<WorkspaceMode>(
  'torvan.workspace.mode',
  'chat',
  createJSONStorage(() => sessionStorage),
  { getOnInit: true },
);

/** Whether the documents and the chat are on view. */
export const isChatModeAtom = atom((get) => get(workspaceModeAtom) === 'chat');
