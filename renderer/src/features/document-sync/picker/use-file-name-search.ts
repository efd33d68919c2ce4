import { useId, useState } from 'react';
import type { FileTreeNode } from '#renderer/features/page-values/documents.ts';
import { type FileSearch, useFoundFiles } from './use-found-files.ts';

interface FileNameSearchOptions extends FileSearch {
  /** Whether the Enter key chooses it. */
  canSelect(node: FileTreeNode): boolean;
  onSelect(node: FileTreeNode): void;
  onDrillDown(folder: string): void;
  onDrillDownBack(): void;
}

/** A search whose results are chosen with the keys of the field that the text is typed into. */
export function useFileNameSearch(options: FileNameSearchOptions) {
  const { text, folder, canSelect, onSelect, onDrillDown, onDrillDownBack } = options;
  const listId = useId();
  const found = useFoundFiles(options);
  const [selection, setSelection] = useState({ found, index: 0 });
  const index = selection.found === found ? selection.index : 0;
  const selected = found?.[index];

  const handleKeyDown = ({ key }: { key: string }): boolean => {
    const count = found?.length ?? 0;
    const move = { ArrowUp: count - 1, ArrowDown: 1 }[key];
    if (move !== undefined && count > 0) {
      setSelection({ found, index: (index + move) % count });
    } else if (key === 'Enter' && selected) {
      if (canSelect(selected)) onSelect(selected);
    } else if (key === 'ArrowRight' && selected?.isDirectory) {
      onDrillDown(selected.path);
    } else if (key === 'Backspace' && text === '' && folder !== undefined) {
      onDrillDownBack();
    } else {
      return false;
    }
    return true;
  };
  return {
    found,
    index,
    folder,
    text,
    listId,
    optionId: (option: number) => `${listId}-${option}`,
    handleKeyDown,
    onSelect,
    onDrillDown,
    onDrillDownBack,
  };
}

export type FileNameSearch = ReturnType<typeof useFileNameSearch>;
