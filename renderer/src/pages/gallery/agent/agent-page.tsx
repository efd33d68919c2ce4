/*
 * Shows the folder column and the code view over a scripted agent. The `agent` parameter of the
 * address picks a scene, the scene is published to the bridge, and the views then render against
 * it. The column gets fixed folders and titles, and its handlers do nothing.
 */
import { CodeView } from '#renderer/features/code/code-view.tsx';
import { FolderColumn } from '#renderer/features/code/folders/folder-column.tsx';
import styles from './agent-page.module.css';
import { folder, scenes } from './scenes.ts';
import { publishScriptedAgent } from './scripted-agent.ts';

const nothing = () => {};
const now = new Date(2025, 5, 11, 14, 2).getTime();
const titles = [
  'Count corrected delivery notes once',
  'Report by warehouse',
  'Read the new column for the minimum order quantity',
  'Set up the tests',
];

/** The view of the coding agent in the middle of work that never was: `gallery.html?agent=asking`. */
export function AgentPage() {
  const name = new URLSearchParams(location.search).get('agent') ?? '';
  // A missing or unknown name falls back to an empty scene: no history, no events and a folder
  // without a repository.
  const scene = scenes[name] ?? {};
  // Has to run during this render, before `CodeView` mounts and can ask the bridge for anything.
  // An effect here would run after the effects of the children.
  publishScriptedAgent(scene);
  return (
    <div className={styles.page}>
      <FolderColumn
        folders={[folder, '/Volumes/Work/price-list-import', '/Volumes/Work/label-printer-integration-tests']}
        selected={folder}
        sessions={titles.map((title, index) => ({ id: String(index), title, updatedAt: now }))}
        sessionId="0"
        onSelect={nothing}
        onRemove={nothing}
        onOpenFolder={nothing}
        onNewFolder={nothing}
        onOpenSession={nothing}
        onCollapse={nothing}
      />
      <CodeView projectPath={folder} sessionId={scene.isNew ? null : '0'} />
    </div>
  );
}
