import { useAtomValue } from 'jotai';
import { type ComponentType, createContext, useState } from 'react';
import { type WorkspaceMode, workspaceModeAtom } from '#renderer/features/layout/workspace-mode.ts';
import styles from './workspace-modes.module.css';

export const AvailableModesContext = createContext<readonly WorkspaceMode[]>([]);

interface WorkspaceModesProps {
  /** What shows each mode. One without an entry has not been built in. */
  modes: Partial<Record<WorkspaceMode, ComponentType>>;
}

/** Shows the current mode. One that has been shown stays as it is, out of sight; another one costs nothing. */
export function WorkspaceModes({ modes }: WorkspaceModesProps) {
  const current = useAtomValue(workspaceModeAtom);
  const [begun, setBegun] = useState<readonly WorkspaceMode[]>(['chat']);
  if (!begun.includes(current)) setBegun([...begun, current]);
  const available = Object.keys(modes) as WorkspaceMode[];
  return (
    <AvailableModesContext value={available}>
      {available.map((mode) => {
        const Workspace = begun.includes(mode) && modes[mode];
        return (
          <div key={mode} hidden={mode !== current} className={styles.mode}>
            {Workspace && <Workspace />}
          </div>
        );
      })}
    </AvailableModesContext>
  );
}
