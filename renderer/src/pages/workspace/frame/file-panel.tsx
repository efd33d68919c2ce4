import { useAtomValue } from 'jotai';
import { md5ToDocumentAtom, pathToMd5Atom } from '#renderer/features/page-values/documents.ts';
import { FileBreadcrumb } from '#renderer/features/viewers/file-breadcrumb.tsx';
import { FileContentView } from '#renderer/features/viewers/file-content-view.tsx';
import type { PanelContentProps } from '../panels/panel-contents-context.ts';

export function FilePanel({ panel, pane, mouseEventsEnabled }: PanelContentProps) {
  const pathToMd5 = useAtomValue(pathToMd5Atom);
  const md5ToDocument = useAtomValue(md5ToDocumentAtom);
  return (
    <>
      <FileBreadcrumb activePanel={panel} />
      <FileContentView activePanel={panel} {...{ pane, pathToMd5, md5ToDocument, mouseEventsEnabled }} />
    </>
  );
}
