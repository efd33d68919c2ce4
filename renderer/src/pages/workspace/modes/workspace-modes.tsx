import { atom, useAtomValue } from 'jotai';
import { type ComponentType, createContext } from 'react';
import styles from './workspace-modes.module.css';

export type WorkspaceMode = 'chat' | 'code';

/** What the window is for: documents and questions at first. */
export const workspaceModeAtom = atom<WorkspaceMode>('chat');

export const AvailableModesContext = createContext<readonly WorkspaceMode[]>([]);

interface WorkspaceModesProps {
  /** What shows each mode. One without an entry has not been built in. */
  modes: Partial<Record<WorkspaceMode, ComponentType>>;
}

/** Shows the current mode; the others stay as they are, out of sight. */
export function WorkspaceModes({ modes }: WorkspaceModesProps) {
  const current = useAtomValue(workspaceModeAtom);
  const available = Object.keys(modes) as WorkspaceMode[];
  return (
    <AvailableModesContext value={available}>
      {available.map((mode) => {
        const Workspace = modes[mode];
        return (
          <div key={mode} hidden={mode !== current} className={styles.mode}>
            {Workspace && <Workspace />}
          </div>
        );
      })}
    </AvailableModesContext>
  );
}
