import { X } from 'lucide-react';
import { Tabs } from 'radix-ui';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { baseName } from '#renderer/shared/paths.ts';
import type { ChangedFile } from '#shared/ipc/namespaces/code.ts';
import { GitPanel } from './changes/git-panel.tsx';
import { SessionChanges } from './changes/session-changes.tsx';
import { FileView } from './files/file-view.tsx';
import type { FilePlace } from './files/folder-link.ts';
import { PreviewPanel, type PreviewRequest } from './preview/preview-panel.tsx';
import styles from './side-panel.module.css';

export type SideTab = 'changes' | 'preview' | 'file';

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
  /** A file that a link has opened, in a tab of its own. */
  file: FilePlace | undefined;
  onCloseFile(): void;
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
  file,
  onCloseFile,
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
          {file && (
            <Tabs.Trigger
              value="file"
              title={file.path}
              data-ui="code.side.tab.file"
              className={`${styles.tab} ${styles.file}`}
            >
              {baseName(file.path)}
            </Tabs.Trigger>
          )}
          {file && (
            <IconButton
              data-ui="code.file.close"
              label={t('changes.closeFile')}
              icon={<X size={14} />}
              onClick={onCloseFile}
            />
          )}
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
        {file && (
          <Tabs.Content value="file" tabIndex={-1} className={styles.content}>
            <FileView key={file.path} projectPath={projectPath} place={file} reloadKey={turnKey} />
          </Tabs.Content>
        )}
      </aside>
    </Tabs.Root>
  );
}
