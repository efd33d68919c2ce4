import { ChevronRight } from 'lucide-react';
import type { ComponentProps, MouseEvent, ReactNode } from 'react';
import type { FileNode, FolderNode } from '#renderer/features/project/documents.ts';
import { DocumentStatusIcon } from '#renderer/shared/components/icons/document-status-icon.tsx';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import { describeState, withPath } from '../file/describe-state.ts';
import { useFileProblem } from '../file/file-problem.ts';
import type { FileState } from '../file/file-state.ts';
import type { FileTreeItem } from './flatten.ts';
import styles from './rows.module.css';

interface FileTreeRowBaseProps extends Omit<ComponentProps<'div'>, 'children' | 'role'> {
  item: FileTreeItem;
  icon: ReactNode;
  /** Before everything else, such as a box to tick. */
  leading?: ReactNode;
  /** Directly behind the name. */
  nameAdornment?: ReactNode;
  /** At the end of the line. */
  trailing?: ReactNode;
  tooltipMessage?: string;
  /** Presses have no effect. */
  isDisabled?: boolean;
  isSelected?: boolean;
  /** Of a folder that can be opened. */
  isExpanded?: boolean;
}

/** A line of any tree of files. */
export function FileTreeRowBase({
  item: { node, depth, position, siblingCount },
  icon,
  leading,
  nameAdornment,
  trailing,
  tooltipMessage,
  isDisabled = false,
  isSelected = false,
  isExpanded,
  tabIndex = -1,
  onClick,
  className = '',
  style,
  ...rest
}: FileTreeRowBaseProps) {
  return (
    <Tooltip content={tooltipMessage} placement="right" describes={false} opensOnFocus={isDisabled}>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the tree takes the keys for its lines. */}
      <div
        {...rest}
        role="treeitem"
        aria-level={depth + 1}
        aria-posinset={position}
        aria-setsize={siblingCount}
        aria-selected={isSelected}
        aria-expanded={isExpanded}
        aria-disabled={isDisabled || undefined}
        tabIndex={tabIndex}
        className={`${styles.row} ${className}`}
        style={{ '--depth': depth, ...style } as ComponentProps<'div'>['style']}
        onClick={isDisabled ? undefined : onClick}
      >
        {leading}
        {icon}
        <span className={nameAdornment ? `${styles.name} ${styles.adorned}` : styles.name}>{node.name}</span>
        {nameAdornment}
        {trailing}
      </div>
    </Tooltip>
  );
}

type RowProps = Omit<FileTreeRowBaseProps, 'icon' | 'tooltipMessage'>;

interface FileTreeFileRowProps extends RowProps {
  file: FileNode;
  state: FileState;
}

export function FileTreeFileRow({ file, state, ...row }: FileTreeFileRowProps) {
  const status = state.failure ? 'FAILED' : state.status;
  const problem = useFileProblem(file.path, !state.failure && !state.remark && status === 'FAILED');
  const news = describeState(file, problem ? { failure: { errorKey: problem } } : state);
  return (
    <FileTreeRowBase
      {...row}
      icon={
        <>
          <span className={styles.fold} />
          <span className={file.isValid ? styles.icon : `${styles.icon} ${styles.unusable}`}>
            <DocumentStatusIcon
              fileName={file.name}
              isFolder={false}
              status={status}
              isValidForUpload={file.isValid}
            />
          </span>
        </>
      }
      tooltipMessage={withPath(file.path, news)}
      aria-description={news}
      data-state={file.isValid ? (status ?? 'waiting') : 'invalid'}
    />
  );
}

interface FileTreeFolderRowProps extends RowProps {
  folder: FolderNode;
  /** Of the arrow alone, where a press on the rest of the line does something else. */
  onToggle?(): void;
}

export function FileTreeFolderRow({ folder, onToggle, isExpanded = false, ...row }: FileTreeFolderRowProps) {
  const news = describeState(folder);
  const toggle = (event: MouseEvent) => {
    event.stopPropagation();
    onToggle?.();
  };
  return (
    <FileTreeRowBase
      {...row}
      icon={
        <>
          {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: for the pointer; the arrow keys do the same. */}
          <span className={styles.fold} onClick={onToggle && toggle}>
            <ChevronRight size={12} aria-hidden="true" />
          </span>
          <DocumentStatusIcon fileName={folder.name} isFolder />
        </>
      }
      isExpanded={isExpanded}
      isDisabled={!folder.isAccessible}
      tooltipMessage={withPath(folder.path, news)}
      aria-description={news}
    />
  );
}
