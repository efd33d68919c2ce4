import { Tabs } from 'radix-ui';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ChangedFile } from '#shared/ipc/namespaces/code.ts';
import { GitPanel } from './changes/git-panel.tsx';
import { SessionChanges } from './changes/session-changes.tsx';
import { PreviewPanel, type PreviewRequest } from './preview/preview-panel.tsx';
import styles from './side-panel.module.css';

export type SideTab = 'changes' | 'preview';

interface SidePanelProps {
  projectPath: string;
  tab: SideTab;
  onTabChange(tab: SideTab): void;
  /** Changes after each turn. */
  turnKey: number;
  /** The list of changes is read again when this changes. Null until the user has let the agent into the folder. */
  changesKey: string | null;
  previewRequest: PreviewRequest | undefined;
  changedFiles: readonly ChangedFile[];
}

/** The panel beside the transcript, with the changed files and the preview. */
export function SidePanel({
  projectPath,
  tab,
  onTabChange,
  turnKey,
  changesKey,
  previewRequest,
  changedFiles,
}: SidePanelProps) {
  const { t } = useTranslation('code');
  const [wasPreviewed, setWasPreviewed] = useState(false);
  // The preview is loaded when it is first opened, and then stays loaded.
  if (tab === 'preview' && !wasPreviewed) setWasPreviewed(true);
  return (
    <Tabs.Root asChild value={tab} onValueChange={(chosen) => onTabChange(chosen as SideTab)}>
      <aside data-ui="code.side" className={styles.side}>
        <Tabs.List className={styles.tabs}>
          {(['changes', 'preview'] as const).map((name) => (
            <Tabs.Trigger key={name} value={name} data-ui={`code.side.tab.${name}`} className={styles.tab}>
              {t(`${name}.title`)}
            </Tabs.Trigger>
          ))}
        </Tabs.List>
        <Tabs.Content value="changes" tabIndex={-1} className={styles.content}>
          {changesKey !== null && (
            <GitPanel projectPath={projectPath} refreshKey={changesKey}>
              <SessionChanges files={changedFiles} />
            </GitPanel>
          )}
        </Tabs.Content>
        <Tabs.Content
          value="preview"
          tabIndex={-1}
          forceMount
          hidden={tab !== 'preview'}
          className={styles.content}
        >
          {wasPreviewed && (
            <PreviewPanel projectPath={projectPath} reloadKey={turnKey} request={previewRequest} />
          )}
        </Tabs.Content>
      </aside>
    </Tabs.Root>
  );
}
