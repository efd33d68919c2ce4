/*
 * Shows the file tree, the search panel, the processing status and the file picker over one sample
 * folder. On mount the sample bridge goes in first, then the listeners start, and then the folder
 * is read, which sends its files as events. The two buttons send more events through the same
 * listeners, so losing the service and reading anew can be tried on a page that is already filled.
 */
import { useEffect, useRef, useState } from 'react';
import { startDocumentUpdateListener } from '#renderer/features/document-sync/documents/document-update-listener.ts';
import { startDocSyncRendererSync } from '#renderer/features/document-sync/listeners.ts';
import { FilePickerDropdown } from '#renderer/features/document-sync/picker/file-picker-dropdown.tsx';
import { FileSearchPanel } from '#renderer/features/document-sync/picker/file-search-panel.tsx';
import type { FileListHandle } from '#renderer/features/document-sync/picker/file-tree-list.tsx';
import { DocumentProcessingStatus } from '#renderer/features/document-sync/status/document-processing-status.tsx';
import { ProjectFileTree } from '#renderer/features/document-sync/tree/project-file-tree.tsx';
import { joinStops } from '#renderer/shared/join-stops.ts';
import styles from './files-page.module.css';
import { createLargeFolder, loseService, openSmallFolder, publishSampleFolder } from './sample-folder.ts';

/**
 * Without `files` this is 0 and for text that is no number NaN. Neither is above 0, so both open
 * the small folder.
 */
const fileCount = Number(new URLSearchParams(location.search).get('files'));
/**
 * A large folder is built here once, as the module loads. Reading it, also by the button, then
 * only sends what is ready.
 */
const readFolder = fileCount > 0 ? createLargeFolder(fileCount) : openSmallFolder;

/** What shows a folder's files, beside each other. `?files=100000` opens a folder with so many. */
export function FilesPage() {
  const [typed, setTyped] = useState('');
  const pickerRef = useRef<FileListHandle>(null);
  // The order matters: the listeners register on the bridge that `publishSampleFolder` puts in
  // place, and news sent by `readFolder` before they do would be lost. The cleanup stops both
  // listeners.
  useEffect(() => {
    publishSampleFolder();
    const stops = [startDocSyncRendererSync(), startDocumentUpdateListener()];
    readFolder();
    return joinStops(stops);
  }, []);
  return (
    <main className={styles.page}>
      <nav className={styles.sidebar}>
        <DocumentProcessingStatus />
        <ProjectFileTree />
        <FileSearchPanel onClose={() => {}} />
      </nav>
      <div className={styles.controls}>
        <button type="button" onClick={loseService}>
          Lose the service
        </button>
        <button type="button" onClick={readFolder}>
          Read again
        </button>
      </div>
      <div className={styles.question}>
        <FilePickerDropdown
          ref={pickerRef}
          searchInput={typed}
          onSelect={setTyped}
          onClose={() => setTyped('')}
        />
        <input
          aria-label="@"
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
          onKeyDown={(event) => pickerRef.current?.handleKeyDown(event) && event.preventDefault()}
        />
      </div>
    </main>
  );
}
