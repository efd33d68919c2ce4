/*
 * Turns typed text and key presses into one chosen entry of a result list. useFoundFiles supplies
 * the results, the index is worked out from the remembered path on each render, and handleKeyDown
 * moves it, chooses, or steps in and out of folders. Enter during an unfinished search is
 * remembered, and an effect carries it out once the results match the text.
 */
import { useAtomValue } from 'jotai';
import { useEffect, useId, useState } from 'react';
import { type FileTreeNode, isFileTreeAwaitedAtom } from '#renderer/features/project/documents.ts';
import { type FileSearch, useFoundFiles } from './use-found-files.ts';

interface FileNameSearchOptions extends FileSearch {
  /** Whether a press chooses it. */
  isOffered(node: FileTreeNode): boolean;
  /** Whether the Enter key does; by default as a press. */
  canSelect?(node: FileTreeNode): boolean;
  onSelect(node: FileTreeNode): void;
  onDrillDown(folder: string): void;
  onDrillDownBack(): void;
}

/** A search whose results are chosen with the keys of the field that the text is typed into. */
export function useFileNameSearch(options: FileNameSearchOptions) {
  const { text, folder, isOffered, canSelect = isOffered, onSelect, onDrillDown, onDrillDownBack } = options;
  const listId = useId();
  const { found, isOutdated, isSearching } = useFoundFiles(options);
  const isTreeAwaited = useAtomValue(isFileTreeAwaitedAtom);
  const [selection, setSelection] = useState<{ text: string; folder?: string; path?: string }>({ text });
  // A selection made for another text or folder no longer counts, so the index falls back to 0
  // without a reset.
  const isOwnSelection = selection.text === text && selection.folder === folder;
  // Files come and go around it.
  const selectedIndex = isOwnSelection ? found?.findIndex(({ path }) => path === selection.path) : 0;
  // findIndex gives -1 when the selected path has vanished; the first entry then takes its place.
  const index = Math.max(0, selectedIndex ?? 0);
  const selected = found?.[index];
  const [isChoiceDue, setIsChoiceDue] = useState(false);

  const choose = () => {
    if (selected && canSelect(selected)) onSelect(selected);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, with what was found for the text.
  useEffect(() => {
    if (!isChoiceDue || isOutdated) return;
    setIsChoiceDue(false);
    choose();
  }, [isChoiceDue, isOutdated]);

  const handleKeyDown = ({ key }: { key: string }): boolean => {
    const count = found?.length ?? 0;
    // Going up is a step of count - 1, so the remainder never turns negative: with 5 results, up
    // from index 0 gives (0 + 4) % 5 = 4, the last one.
    const move = { ArrowUp: count - 1, ArrowDown: 1 }[key];
    if (move !== undefined && count > 0) {
      setSelection({ text, folder, path: found?.[(index + move) % count]?.path });
    } else if (key === 'Enter' && (isOutdated || selected)) {
      // The results on show answer an earlier text here, so choosing at once could take the wrong
      // file.
      if (isOutdated) setIsChoiceDue(true);
      else choose();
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
    isSearching: isSearching || isTreeAwaited,
    index,
    folder,
    text,
    listId,
    optionId: (option: number) => `${listId}-${option}`,
    handleKeyDown,
    isOffered,
    onSelect,
    onDrillDown,
    onDrillDownBack,
  };
}

export type FileNameSearch = ReturnType<typeof useFileNameSearch>;
