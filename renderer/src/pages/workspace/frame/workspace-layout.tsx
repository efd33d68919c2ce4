/*
 * Places the sidebar, the main area and the chat column side by side in one row, with the chat as
 * the content of the resizable right column.
 */
import { ChatPanel } from '#renderer/features/chat/panel/chat-panel.tsx';
import { RightSidebar } from '../columns/right-sidebar.tsx';
import { WorkspaceMain } from '../main/workspace-main.tsx';
import { WorkspaceSidebar } from '../sidebar/workspace-sidebar.tsx';
import styles from './workspace-layout.module.css';

export function WorkspaceLayout() {
  return (
    <div className={styles.row}>
      <WorkspaceSidebar />
      <WorkspaceMain />
      <RightSidebar>
        <ChatPanel />
      </RightSidebar>
    </div>
  );
}
