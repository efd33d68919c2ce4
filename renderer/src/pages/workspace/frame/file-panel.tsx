/*
 * Shows a file with its breadcrumb line above the content. The document maps come from atoms and
 * are handed down to the view.
 */
import { useAtomValue } from 'jotai';
import { useState } from 'react';
import type { PanelContentProps } from '#renderer/features/panels/panel-contents-context.ts';
import { md5ToDocumentAtom, pathToMd5Atom } from '#renderer/features/project/documents.ts';
import { FileBreadcrumb } from '#renderer/features/viewers/file-breadcrumb.tsx';
import { FileContentView } from '#renderer/features/viewers/file-content-view.tsx';
import { PathLineEnd } from '#renderer/features/viewers/path-line-end.ts';

export function FilePanel({ panel, pane, mouseEventsEnabled }: PanelContentProps) {
  const pathToMd5 = useAtomValue(pathToMd5Atom);
  const md5ToDocument = useAtomValue(md5ToDocumentAtom);
  // State instead of a ref object: when the breadcrumb hands over its element, the panel renders
  // again and the context passes it on. Until then the value is null.
  const [lineEnd, setLineEnd] = useState<HTMLElement | null>(null);
  return (
    <PathLineEnd value={lineEnd}>
      <FileBreadcrumb activePanel={panel} endRef={setLineEnd} />
      <FileContentView activePanel={panel} {...{ pane, pathToMd5, md5ToDocument, mouseEventsEnabled }} />
    </PathLineEnd>
  );
}
