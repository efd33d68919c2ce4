/*
 * Draws the rows of the tree in which folders are ticked. A folder row brings a checkbox, a fold
 * arrow, a count and perhaps a badge; a file row fills the same places of FileTreeRowBase but
 * offers nothing to press. Neither keeps state: ticks, counts and expansion come in as props, and
 * presses go back out through two callbacks.
 */
import { ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { FileTreeItem } from '#renderer/features/document-sync/tree/flatten.ts';
import { FileTreeRowBase } from '#renderer/features/document-sync/tree/rows.tsx';
import type { FileNode, FolderNode } from '#renderer/features/project/documents.ts';
import { Checkbox } from '#renderer/shared/components/controls/checkbox.tsx';
import { StateLabel } from '#renderer/shared/components/feedback/state-label.tsx';
import { DocumentStatusIcon } from '#renderer/shared/components/icons/document-status-icon.tsx';
import styles from './scope-selection-tree.module.css';
import type { FolderTick } from './scope-tree.ts';

/**
 * FolderTick adds `ticked` and `isCovered`. A recommendation only shows a badge; it does not
 * change the tick.
 */
interface ScopeSelectionFolderRowProps extends FolderTick {
  item: FileTreeItem;
  folder: FolderNode;
  tabIndex: number;
  documentCount: number;
  isExpanded: boolean;
  isRecommended: boolean;
  onToggleExpanded: () => void;
  onToggleSelected: () => void;
}

/**
 * A press on the row folds or unfolds it, while a press on the box ticks it. The box stays out of
 * the tab order, as focus belongs to the row and the tree handles the keys. `ticked` has three
 * values: true checks the box, 'mixed' marks it as partly chosen, false leaves it empty. With 'a'
 * chosen, the row of 'a/b' is dimmed and its box is checked but disabled, so it can be released
 * only through 'a'.
 */
export function ScopeSelectionFolderRow(props: ScopeSelectionFolderRowProps) {
  const { item, folder, tabIndex, documentCount, isExpanded, isCovered, ticked } = props;
  const { t } = useTranslation();
  return (
    <FileTreeRowBase
      item={item}
      tabIndex={tabIndex}
      className={isCovered ? styles.dimmed : undefined}
      aria-checked={ticked}
      isExpanded={isExpanded}
      onClick={props.onToggleExpanded}
      leading={
        // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: a press on the box must not open the folder, too.
        <span className={styles.box} onClick={(event) => event.stopPropagation()}>
          <Checkbox
            tabIndex={-1}
            aria-label={t('scopeGroup.selectionDialog.selectFolder', { name: folder.name })}
            checked={ticked === true}
            mixed={ticked === 'mixed'}
            disabled={isCovered}
            onChange={props.onToggleSelected}
          />
        </span>
      }
      icon={
        <Icons fold={<ChevronRight size={12} aria-hidden="true" />}>
          <DocumentStatusIcon fileName={folder.name} isFolder />
        </Icons>
      }
      trailing={
        <>
          {props.isRecommended && (
            <StateLabel tone="busy">{t('scopeGroup.selectionDialog.recommendation.badge')}</StateLabel>
          )}
          <span className={styles.count}>{documentCount.toLocaleString()}</span>
        </>
      }
    />
  );
}

interface ScopeSelectionFileRowProps {
  item: FileTreeItem;
  file: FileNode;
  tabIndex: number;
}

/**
 * Files cannot be chosen, so the row is dimmed in every case and has neither a tick nor a press
 * handler. The empty box span stands where a folder has its checkbox.
 */
export function ScopeSelectionFileRow({ item, file, tabIndex }: ScopeSelectionFileRowProps) {
  return (
    <FileTreeRowBase
      item={item}
      tabIndex={tabIndex}
      className={styles.dimmed}
      leading={<span className={styles.box} />}
      icon={
        <Icons>
          <DocumentStatusIcon
            fileName={file.name}
            isFolder={false}
            isValidForUpload={file.isValid}
            showDocumentStatus={false}
          />
        </Icons>
      }
    />
  );
}

/**
 * The fold span is there even without an arrow, so that file and folder rows have the same
 * structure.
 */
function Icons({ fold, children }: { fold?: ReactNode; children: ReactNode }) {
  return (
    <>
      <span className={styles.fold}>{fold}</span>
      {children}
    </>
  );
}
