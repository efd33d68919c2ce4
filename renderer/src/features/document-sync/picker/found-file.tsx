import { ChevronRight } from 'lucide-react';
import type { ComponentProps, MouseEvent } from 'react';
import type { FileTreeNode } from '#renderer/features/project/documents.ts';
import { DocumentStatusIcon } from '#renderer/shared/components/icons/document-status-icon.tsx';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import { parentPath, pathSegments } from '#renderer/shared/paths.ts';
import { searchForm } from '#shared/documents/names.ts';
import { describeState, withPath } from '../file/describe-state.ts';
import type { FileState } from '../file/file-state.ts';
import styles from './file-name-search-list.module.css';

interface FoundFileProps extends Omit<ComponentProps<'div'>, 'role' | 'onSelect'> {
  node: FileTreeNode;
  state: FileState;
  /** Presses have an effect. */
  isOffered: boolean;
  /** What was sought. */
  text: string;
  /** Stands where a file lies in no folder. */
  projectName: string;
  onSelect(): void;
  onDrillDown(): void;
}

/** A file or folder with where it is. */
export function FoundFile({
  node,
  state,
  isOffered,
  text,
  projectName,
  onSelect,
  onDrillDown,
  ...option
}: FoundFileProps) {
  const { name, path, isDirectory } = node;
  const news = describeState(node, state);
  const [start, end] = findInName(name, text) ?? [0, 0];
  const folders = pathSegments(parentPath(path) ?? '').map((segment) => segment.name);
  const drillDown = (event: MouseEvent) => {
    event.stopPropagation();
    onDrillDown();
  };
  return (
    <Tooltip content={withPath(path, news)} placement="right" describes={false}>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the field takes the keys for its results. */}
      <div
        {...option}
        role="option"
        tabIndex={-1}
        aria-disabled={!isOffered || undefined}
        aria-description={news}
        className={styles.found}
        onClick={isOffered ? onSelect : undefined}
      >
        <DocumentStatusIcon
          fileName={name}
          isFolder={isDirectory}
          status={state.failure ? 'FAILED' : state.status}
          isValidForUpload={!isDirectory && node.isValid}
        />
        <span className={styles.name}>
          {shortenLead(name.slice(0, start))}
          <b>{name.slice(start, end)}</b>
          {name.slice(end)}
          <small>{folders.join(' › ') || projectName}</small>
        </span>
        {isDirectory && (
          // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: for the pointer; the right arrow key does the same.
          <span className={styles.drill} onClick={drillDown}>
            <ChevronRight size={14} aria-hidden="true" />
          </span>
        )}
      </div>
    </Tooltip>
  );
}

/** A match behind a long beginning would lie beyond the end of the line. Korean letters are twice as wide. */
function shortenLead(lead: string): string {
  const width = [...lead].reduce((sum, character) => sum + (character >= '\u1100' ? 2 : 1), 0);
  return width > 30 ? `…${lead.slice(-8)}` : lead;
}

/** Where the text stands in the name. */
function findInName(name: string, text: string): [start: number, end: number] | undefined {
  const sought = searchForm(text);
  const foundAt = searchForm(name).indexOf(sought);
  if (sought === '' || foundAt === -1) return undefined;
  let start = 0;
  let end = 0;
  let length = 0;
  for (const character of name) {
    if (length <= foundAt) start = end;
    end += character.length;
    length += searchForm(character).length;
    if (length >= foundAt + sought.length) break;
  }
  return [start, end];
}
