/*
 * Shows a side panel with a search field, a switch for similar names and the list of results.
 * Text, entered folders and the switch are state here and go into useFileNameSearch, whose result
 * drives both the field's combobox attributes and the list. Choosing a result opens the file or
 * focuses the folder, then closes the panel.
 */
import { useAtomValue } from 'jotai';
import { Search } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { SidePanel } from '#renderer/features/layout/side-panel.tsx';
import { filePanel, openPanel } from '#renderer/features/panels/panels.ts';
import { type FileTreeNode, fileTreeAtom } from '#renderer/features/project/documents.ts';
import { Checkbox } from '#renderer/shared/components/controls/checkbox.tsx';
import { typingArea } from '#renderer/shared/layers/typing-area.ts';
import { keepLocally, readLocally } from '#renderer/shared/storage/keep-locally.ts';
import { canBeOpened } from '../file/file-state.ts';
import { focusFolder } from '../tree/tree-events.ts';
import { FileNameSearchList } from './file-name-search-list.tsx';
import styles from './file-search-panel.module.css';
import { useFileNameSearch } from './use-file-name-search.ts';

const SIMILAR_KEY = 'file-search:similar-file-name-enabled';
/**
 * One shared array, so that the nodes keep the same identity from render to render while there is
 * no tree.
 */
const noNodes: readonly FileTreeNode[] = [];

/** Finds files of the open folder by their names: one opens, a folder shows in the tree. */
export function FileSearchPanel({ onClose }: { onClose(): void }) {
  const { t } = useTranslation('file');
  const nodes = useAtomValue(fileTreeAtom) ?? noNodes;
  const [text, setText] = useState('');
  const [folders, setFolders] = useState<readonly string[]>([]);
  // Read once, on the first render. Anything stored other than 'true', or nothing at all, counts
  // as off.
  const [isSimilarEnabled, setIsSimilarEnabled] = useState(() => readLocally(SIMILAR_KEY) === 'true');

  const search = useFileNameSearch({
    nodes,
    text,
    folder: folders.at(-1),
    isSimilarEnabled,
    isOffered: canBeOpened,
    // A folder chosen here leaves the panel for the tree; going into it within the results is
    // onDrillDown.
    onSelect: ({ path, isDirectory }) => {
      if (isDirectory) focusFolder(path);
      else openPanel(filePanel(path));
      onClose();
    },
    onDrillDown: (folder) => {
      // The folders form a stack whose last entry is the one searched. Going back removes that
      // entry, and with none left the search covers the whole tree again.
      setFolders([...folders, folder]);
      // The text that found the folder would otherwise go on filtering what is in it. It does not
      // come back on the way out.
      setText('');
    },
    onDrillDownBack: () => setFolders(folders.slice(0, -1)),
  });
  const handleKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    // Within the text the arrow is the caret's.
    const isCarets = event.key === 'ArrowRight' && event.currentTarget.selectionEnd !== text.length;
    // With "plan" typed and the caret after "pl", the right arrow moves the caret; with the caret
    // at 4, the end, the key goes on to the search. During input method composition the keys
    // belong to the composition, Enter included.
    if (event.nativeEvent.isComposing || isCarets) return;
    // The field's own reaction is suppressed just for keys that the search reports as handled, so
    // typing still works.
    if (search.handleKeyDown(event)) event.preventDefault();
  };
  const switchSimilar = (isEnabled: boolean) => {
    setIsSimilarEnabled(isEnabled);
    keepLocally(SIMILAR_KEY, String(isEnabled));
  };

  return (
    <SidePanel title={t('search')} storageKey="search-panel" onClose={onClose}>
      <div {...typingArea}>
        <div className={styles.field} data-ui="file-search-panel.root">
          <Search size={16} aria-hidden="true" />
          <input
            // biome-ignore lint/a11y/noAutofocus: the panel was opened to type into it.
            autoFocus
            role="combobox"
            aria-expanded={search.found !== null}
            aria-controls={search.listId}
            aria-activedescendant={search.found?.length ? search.optionId(search.index) : undefined}
            aria-label={t('searchByName')}
            placeholder={t('searchByName')}
            spellCheck={false}
            value={text}
            onChange={({ target }) => setText(target.value)}
            onKeyDown={handleKeyDown}
          />
        </div>
        <Checkbox
          className={styles.similar}
          checked={isSimilarEnabled}
          onChange={({ target }) => switchSimilar(target.checked)}
          data-ui="file-search-panel.similar-filename-toggle"
        >
          {t('similarFileNameSearch')}
        </Checkbox>
      </div>
      <FileNameSearchList search={search} />
    </SidePanel>
  );
}
