import { useAtomValue } from 'jotai';
import { AppWindow, PanelLeft } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { CodeView } from '#renderer/features/code/code-view.tsx';
import { FolderColumn } from '#renderer/features/code/folders/folder-column.tsx';
import { NoFolder } from '#renderer/features/code/folders/no-folder.tsx';
import { isChatModeAtom, workspaceModeAtom } from '#renderer/features/layout/workspace-mode.ts';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { isDone } from '#renderer/shared/errors/ipc-failure.ts';
import { useDismissableLayer } from '#renderer/shared/layers/use-dismissable-layer.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { NewFolderDialog } from '../../home/connect/new-folder-dialog.tsx';
import { WorkspaceModeToggle } from '../workspace-mode-toggle.tsx';
import styles from './code-workspace.module.css';
import { useCodeFolders } from './use-code-folders.ts';
import { useFolderColumn } from './use-folder-column.ts';

/** The coding agent in the workspace: people's folders, their sessions, and the one that is open. */
export function CodeWorkspace() {
  const { t } = useTranslation(['common', 'code']);
  const columnRef = useRef<HTMLDivElement>(null);
  const [isNaming, setIsNaming] = useState(false);
  const { selected, view, pickFolder, takeNewFolder, changeSessions, openSession, ...folders } =
    useCodeFolders();
  const column = useFolderColumn();
  const isChatMode = useAtomValue(isChatModeAtom);
  useEffect(() => void window.torvan.code.setOnView(!isChatMode), [isChatMode]);
  useDismissableLayer({
    open: column.isOpen && column.isOver,
    layerRef: columnRef,
    onDismiss: column.close,
  });
  const actions = { onOpenFolder: () => void pickFolder(), onNewFolder: () => setIsNaming(true) };

  const headerLeft = !column.isOpen && (
    <IconButton
      label={t('columns.expandSidebar')}
      icon={<PanelLeft size={16} />}
      className={styles.reopen}
      onClick={column.open}
    />
  );
  const openWindow = async (folder: string) => isDone(await window.torvan.code.openWindow(folder));
  const headerRight = (
    <>
      {selected !== null && (
        <IconButton
          label={t('code:openButton')}
          icon={<AppWindow size={16} />}
          onClick={() => void openWindow(selected)}
        />
      )}
      <WorkspaceModeToggle />
    </>
  );
  return (
    <div data-ui="code.workspace" className={styles.workspace}>
      {column.isOpen && (
        <div ref={columnRef} className={styles.column} data-over={column.isOver || undefined}>
          <FolderColumn
            {...folders}
            {...actions}
            selected={selected}
            onOpenSession={openSession}
            onCollapse={column.close}
          />
        </div>
      )}
      <div className={styles.view}>
        {selected === null ? (
          <NoFolder {...actions} headerLeft={headerLeft} headerRight={headerRight} />
        ) : (
          <CodeView
            key={`${selected}#${view.seq}`}
            projectPath={selected}
            sessionId={view.sessionId}
            isOnView={!isChatMode}
            onShow={() => pageStore.set(workspaceModeAtom, 'code')}
            headerLeft={headerLeft}
            headerRight={headerRight}
            onNewSession={() => openSession(null)}
            onSessionsChanged={(sessionId) => void changeSessions(sessionId)}
          />
        )}
      </div>
      <NewFolderDialog
        open={isNaming}
        onOpenChange={setIsNaming}
        onFolderCreated={(folder) => void takeNewFolder(folder)}
      />
    </div>
  );
}
