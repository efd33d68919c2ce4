/*
 * Shows, in a popover beside its trigger, the files that were not processed and the reason for
 * each. The groups come from processingFiguresAtom on each render, so the list follows the figures
 * while it is open. They are flattened into a single array of headings and files, of which a
 * virtualizer draws just the part in view. Rows are placed by index and fixed height, never
 * measured.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { useAtomValue } from 'jotai';
import { X } from 'lucide-react';
import { type RefObject, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { DocumentStatusIcon } from '#renderer/shared/components/icons/document-status-icon.tsx';
import { Popover } from '#renderer/shared/components/popover/popover.tsx';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import { baseName } from '#renderer/shared/paths.ts';
import { describeFailure, withPath } from '../file/describe-state.ts';
import { useFileProblem } from '../file/file-problem.ts';
import { processingFiguresAtom, type UnprocessedFile } from '../processing-figures.ts';
import styles from './files-popover.module.css';

/**
 * These must agree with the styles: each list item gets exactly this height, and the next one
 * starts right below it, so taller content would run into its neighbour.
 */
const FILE_HEIGHT = 40;
const GROUP_HEIGHT = 24;
const MAX_LIST_HEIGHT = 320;

interface PopoverAtCard {
  triggerRef: RefObject<HTMLElement | null>;
  onClose(): void;
}

interface ProcessingFileListPopoverProps extends PopoverAtCard {
  list: 'failed' | 'invalid';
}

/** The files that questions don't cover, each with what keeps it from being read. */
export function ProcessingFileListPopover({ list, ...popover }: ProcessingFileListPopoverProps) {
  const { t } = useTranslation();
  const files = useAtomValue(processingFiguresAtom)?.filesByCategory;
  // Invalid files form a single group, which FileLines draws without a heading; the label given
  // here is thus not seen.
  if (list === 'invalid') {
    const title = t('processingStatus.invalidListTitle');
    return (
      <ProcessingFilesPopover
        {...popover}
        title={title}
        note={t('processingStatus.invalidListNote')}
        groups={[{ label: title, files: files?.invalid ?? [] }]}
      />
    );
  }
  // The order here is the order on the page. Empty groups have to go, because FileLines counts the
  // groups to decide on headings: with only upload failures left, their files stand alone.
  const groups = (['fileReadFailed', 'fileUploadFailed', 'serverFailed'] as const)
    .map((category) => ({ label: t(`processingStatus.${category}`), files: files?.[category] ?? [] }))
    .filter((group) => group.files.length > 0);
  return (
    <ProcessingFilesPopover
      {...popover}
      title={t('processingStatus.failedListTitle')}
      note={t('processingStatus.failedListNote')}
      groups={groups}
    />
  );
}

interface FileGroup {
  label: string;
  files: readonly UnprocessedFile[];
}

interface ProcessingFilesPopoverProps extends PopoverAtCard {
  title: string;
  note: string;
  groups: readonly FileGroup[];
}

function ProcessingFilesPopover({ title, note, groups, triggerRef, onClose }: ProcessingFilesPopoverProps) {
  const { t } = useTranslation();
  return (
    <Popover open side="right" offset={12} triggerRef={triggerRef} label={title} onClose={onClose}>
      <div className={styles.popover} data-ui="processing-files-popover.root">
        <header className={styles.head}>
          <h3>{title}</h3>
          <IconButton label={t('close')} icon={<X size={16} />} onClick={onClose} />
        </header>
        <p className={styles.note}>{note}</p>
        <FileLines groups={groups} />
      </div>
    </Popover>
  );
}

function FileLines({ groups }: { groups: readonly FileGroup[] }) {
  const ref = useRef<HTMLDivElement>(null);
  // Two groups with 2 and 1 files give 5 lines, each heading ahead of its files. Their height is 2
  // × 24 + 3 × 40 = 168.
  const lines = groups.flatMap((group): readonly (FileGroup | UnprocessedFile)[] =>
    groups.length > 1 ? [group, ...group.files] : group.files,
  );
  const virtualizer = useVirtualizer({
    count: lines.length,
    // Read through a function because the ref is still null during the first render.
    getScrollElement: () => ref.current,
    estimateSize: (index) => {
      const line = lines[index];
      // A heading is told from a file by its `label` alone, here and in the rendering below, so
      // UnprocessedFile must not gain a field of that name.
      return line && 'label' in line ? GROUP_HEIGHT : FILE_HEIGHT;
    },
  });
  // The inner list takes the full height, so that the scrollbar also accounts for rows not drawn,
  // while the box around it stops at the maximum: 10 files make 400, of which 320 show at a time.
  const height = virtualizer.getTotalSize();
  return (
    <div ref={ref} className={styles.list} style={{ height: Math.min(height, MAX_LIST_HEIGHT) }}>
      <ul style={{ height }}>
        {virtualizer.getVirtualItems().map(({ index, size, start }) => {
          const line = lines[index];
          return (
            line && (
              <li key={index} style={{ height: size, transform: `translateY(${start}px)` }}>
                {'label' in line ? (
                  <h4>
                    {line.label} {line.files.length.toLocaleString()}
                  </h4>
                ) : (
                  <ProcessingFilesPopoverRow file={line} />
                )}
              </li>
            )
          );
        })}
      </ul>
    </div>
  );
}

function ProcessingFilesPopoverRow({ file: { path, reason } }: { file: UnprocessedFile }) {
  // The flag is true only when the reason is the general 'serverFailed' key. Whatever problem the
  // hook returns takes precedence over the reason.
  const problem = useFileProblem(path, reason.errorKey === 'serverFailed');
  // A problem is passed on as a bare key, whereas the reason goes in whole, with any parameters it
  // carries.
  const text = describeFailure(problem ? { errorKey: problem } : reason);
  return (
    <Tooltip content={withPath(path, text)} placement="right" describes={false}>
      <div className={styles.file} data-ui="processing-files-popover.row">
        <DocumentStatusIcon fileName={path} isFolder={false} size={14} />
        <span>
          {baseName(path)}
          <small>{text}</small>
        </span>
      </div>
    </Tooltip>
  );
}
