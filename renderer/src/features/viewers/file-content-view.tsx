import { useEffect } from 'react';
import type { PaneId, Panel } from '#renderer/features/panels/panels.ts';
import type { ProjectDocument } from '#shared/ipc/namespaces/doc-sync.ts';
import { DocumentView } from './document-view.tsx';
import styles from './file-content-view.module.css';
import { FileNews } from './file-news.tsx';

interface FileContentViewProps {
  pane: PaneId;
  activePanel: Panel<'file'>;
  pathToMd5: ReadonlyMap<string, string> | null;
  md5ToDocument: ReadonlyMap<string, ProjectDocument> | null;
  /** False while the pointer drags something over the pane. */
  mouseEventsEnabled: boolean;
}

/** The content of a pane whose active panel is a file. */
export function FileContentView({
  pane,
  activePanel,
  pathToMd5,
  md5ToDocument,
  mouseEventsEnabled,
}: FileContentViewProps) {
  const { filePath, navigation } = activePanel;
  const md5 = pathToMd5?.get(filePath);
  const document = md5 === undefined ? undefined : md5ToDocument?.get(md5);

  useEffect(() => navigation?.attach(), [navigation]);

  return (
    <div data-area-content="" className={`${styles.content} ${mouseEventsEnabled ? '' : styles.untouchable}`}>
      {document ? (
        <DocumentView pane={pane} panel={activePanel} filePath={filePath} document={document} />
      ) : (
        <FileNews filePath={filePath} />
      )}
    </div>
  );
}
