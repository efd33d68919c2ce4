/*
 * Takes a folder dropped from the computer, or sends the user to the browse button. Drag events
 * pass through one filter that lets only files in, and a depth counter keeps the zone marked while
 * they are over it. A drop is checked in two stages, locally and then by the main process, and
 * ends in onFolderSelected or in an error toast.
 */
import { Folder } from 'lucide-react';
import { type DragEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { hasFile } from '#renderer/features/project/file-tree-drag.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import styles from './folder-drop-zone.module.css';

interface FolderDropZoneProps {
  onBrowseClick: () => void;
  onFolderSelected: (path: string) => void;
}

export function FolderDropZone({ onBrowseClick, onFolderSelected }: FolderDropZoneProps) {
  const { t } = useTranslation('content');
  const [isOver, setIsOver] = useState(false);
  const browseRef = useRef<HTMLButtonElement>(null);
  /** Each element inside the zone is entered and left, too. */
  const depthRef = useRef(0);

  // Enter goes on from here; the focus ring can wait until its user moves by keyboard.
  useEffect(() => {
    if (document.activeElement === document.body) browseRef.current?.focus({ focusVisible: false });
  }, []);

  /** Only files concern the zone, and then nobody else. */
  const onFiles = (handle: (data: DataTransfer) => void) => (event: DragEvent) => {
    // Dragged text passes on untouched, so others can still handle it.
    if (!hasFile(event.dataTransfer)) return;
    // Without this the browser would not allow a drop here, and would handle a dropped file
    // itself.
    event.preventDefault();
    event.stopPropagation();
    handle(event.dataTransfer);
  };
  const moveInside = (step: 1 | -1) => () => {
    // The browser enters a child before it leaves the parent, so the depth goes 1, 2, 1 and does
    // not touch 0 between them. The lower bound keeps a surplus leave from spoiling the next
    // count.
    depthRef.current = Math.max(0, depthRef.current + step);
    setIsOver(depthRef.current > 0);
  };
  // Both outcomes come after an await, when the zone is no longer marked.
  const drop = async (files: readonly File[]) => {
    const checked = await checkDroppedFolder(files);
    if ('refusal' in checked) toast.error(t(`mainContent.${checked.refusal}`));
    else onFolderSelected(checked.folderPath);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: what can be dropped here can also be chosen with its button.
    <div
      data-ui="folder-drop-zone.root"
      data-over={isOver || undefined}
      className={styles.zone}
      onDragEnter={onFiles(moveInside(1))}
      onDragLeave={onFiles(moveInside(-1))}
      onDragOver={onFiles((data) => {
        data.dropEffect = 'copy';
        setIsOver(true);
      })}
      onDrop={onFiles((data) => {
        // No dragleave follows a drop, so the count is set back by hand; otherwise the next drag
        // would start too deep and leave the mark behind.
        depthRef.current = 0;
        setIsOver(false);
        // The files are copied during the event, because the browser empties the drag data once it
        // is over.
        void drop([...data.files]);
      })}
    >
      <Folder size={32} strokeWidth={1.25} aria-hidden="true" />
      <p>{t('mainContent.dropFolderHere')}</p>
      <Button ref={browseRef} variant="primary" onClick={onBrowseClick}>
        {t('mainContent.selectFolderFromComputer')}
      </Button>
    </div>
  );
}

/** Keys of the texts that say why. */
type Refusal = 'folderDropMultiple' | 'folderDropFilesOnly' | 'folderDropUnsupported';

/**
 * Answers with a path or with a reason, and tells the two apart by which key is present. No file
 * and several files share one refusal.
 */
async function checkDroppedFolder(
  files: readonly File[],
): Promise<{ folderPath: string } | { refusal: Refusal }> {
  const [file] = files;
  if (!file || files.length > 1) return { refusal: 'folderDropMultiple' };
  const path = window.files.getPath(file);
  // An empty path skips the main process, and the undefined result falls into the same refusal as
  // a failed call.
  const result = path === '' ? undefined : await window.torvan.project.validateDroppedFolderPath(path);
  if (!result?.ok) return { refusal: 'folderDropUnsupported' };
  if (result.data.valid) return { folderPath: result.data.folderPath };
  // A dropped 'notes.pdf' comes back as 'notFolder' and gets the text about files; every other
  // reason gets the general one.
  return { refusal: result.data.reason === 'notFolder' ? 'folderDropFilesOnly' : 'folderDropUnsupported' };
}
