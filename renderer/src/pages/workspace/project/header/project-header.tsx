/*
 * Draws the header of the open folder: its name, a mark for a failed analysis, a badge for an
 * integrated project and the buttons that act on the folder as a whole. ProjectHeader reads the
 * path and the loading state and decides from them which parts are mounted. The parts defined here
 * read their own atoms, so that new processing figures render the name again and not the whole
 * header. A part with nothing to show returns null. Without an open folder, the title of the
 * library is all that is left.
 */
import { useAtomValue } from 'jotai';
import { ChevronsDownUp, Layers, RefreshCw } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { processingFiguresAtom } from '#renderer/features/document-sync/processing-figures.ts';
import { toggleAllFolders } from '#renderer/features/document-sync/tree/tree-events.ts';
import { isLocalSyncingAtom } from '#renderer/features/project/documents.ts';
import { describeSources } from '#renderer/features/project/integrated-projects.ts';
import {
  analysisErrorAtom,
  currentIntegratedProjectAtom,
  isProjectLoadingAtom,
  projectNameAtom,
  projectPathAtom,
} from '#renderer/features/project/project.ts';
import {
  scopeGroupModeAvailableAtom,
  scopeGroupModeEnabledAtom,
  setScopeGroupModeEnabled,
} from '#renderer/features/project/scope-groups.ts';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { AlertIcon } from '#renderer/shared/components/icons/alert-icon.tsx';
import { useContextMenu } from '#renderer/shared/components/menu/use-context-menu.ts';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import { FolderNotice } from '../folder-state/folder-notice.tsx';
import { forceRefreshDocuments, refreshDocuments } from '../refresh-documents.ts';
import { FolderMenu } from './folder-menu.tsx';
import styles from './project-header.module.css';
import { useLongPress } from './use-long-press.ts';

/** The open folder by its name, and what can be done with it as a whole. */
export function ProjectHeader() {
  const { t } = useTranslation();
  const path = useAtomValue(projectPathAtom);
  const isLoading = useAtomValue(isProjectLoadingAtom);
  const { openContextMenu, contextMenu } = useContextMenu();
  // Has to stay below the hooks: React needs the same hooks in the same order on each render,
  // whether a folder is open or not.
  if (path === null) return <header className={styles.header}>{t('navigation.library')}</header>;
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard opens the menu from the buttons inside. */}
      <header data-ui="project-header.root" className={styles.header} onContextMenu={openContextMenu}>
        {!isLoading && <AnalysisErrorMark />}
        <ProjectName path={path} />
        <IntegratedBadge />
        {!isLoading && <HoverActions />}
      </header>
      <FolderMenu {...contextMenu} />
      {!isLoading && <FolderNotice />}
    </>
  );
}

/**
 * The tooltip has two lines, the full path and below it how many files are done, since the header
 * itself shows just the name.
 */
function ProjectName({ path }: { path: string }) {
  const { t } = useTranslation();
  const name = useAtomValue(projectNameAtom);
  // Figures or their stats may be absent; both counts then fall back to 0, where toLocaleString
  // would otherwise be called on undefined and throw.
  const { completed = 0, total = 0 } = useAtomValue(processingFiguresAtom)?.stats ?? {};
  return (
    <Tooltip
      content={`${path}\n${t('processingStatus.fileCount', { completed: completed.toLocaleString(), total: total.toLocaleString() })}`}
      placement="top-start"
    >
      <span className={styles.name}>{name}</span>
    </Tooltip>
  );
}

/**
 * The key and its params are looked up in the 'errors' texts. The cast to 'partFailed' serves the
 * type checker alone and changes nothing at run time.
 */
function AnalysisErrorMark() {
  const { t } = useTranslation('errors');
  const error = useAtomValue(analysisErrorAtom);
  if (!error) return null;
  return (
    // The key comes with the error; nothing can know it beforehand.
    <Tooltip content={t(error.messageKey as 'partFailed', error.params)}>
      <span>
        <AlertIcon size={14} />
      </span>
    </Tooltip>
  );
}

function IntegratedBadge() {
  const { t } = useTranslation('project');
  const integrated = useAtomValue(currentIntegratedProjectAtom);
  if (!integrated) return null;
  return (
    <span className={styles.badge} title={describeSources(integrated)}>
      {t('integrated.integratedBadge')}
    </span>
  );
}

/**
 * The switch for groups is there only while that mode is available; aria-pressed tells assistive
 * technology whether it is on.
 */
function HoverActions() {
  const { t } = useTranslation();
  const hasGroupMode = useAtomValue(scopeGroupModeAvailableAtom);
  const isGroupMode = useAtomValue(scopeGroupModeEnabledAtom);
  return (
    <span className={styles.actions}>
      {hasGroupMode && (
        <IconButton
          label={t('scopeGroup.modeToggle')}
          icon={<Layers size={16} />}
          aria-pressed={isGroupMode}
          onClick={() => setScopeGroupModeEnabled(!isGroupMode)}
        />
      )}
      <RefreshButton />
      <IconButton label={t('toggleFolders')} icon={<ChevronsDownUp size={16} />} onClick={toggleAllFolders} />
    </span>
  );
}

/** Looks through the folder for changes; held down, it has every file read and sent anew. */
function RefreshButton() {
  const { t } = useTranslation();
  // One button, two meanings: the hook starts a timer of 1000 ms when the pointer goes down. If it
  // runs out, forceRefreshDocuments is called while the button is still held, and the click that
  // follows the release is swallowed. A click from the keyboard starts no timer and so counts as a
  // plain press.
  const press = useLongPress({ onPress: () => refreshDocuments(), onLongPress: forceRefreshDocuments });
  if (useAtomValue(isLocalSyncingAtom)) return null;
  return <IconButton label={t('refresh')} icon={<RefreshCw size={16} />} {...press} />;
}
