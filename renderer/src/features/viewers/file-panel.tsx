import { useAtomValue } from 'jotai';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { z } from 'zod';
import { describeFailure } from '#renderer/features/document-sync/file/describe-state.ts';
import { useFileContextMenuItems } from '#renderer/features/document-sync/tree/context-menu.tsx';
import type { PanelContentProps, PanelKind } from '#renderer/features/panels/panel-kinds.ts';
import { updatePanel } from '#renderer/features/panels/panels.ts';
import {
  fileTreeLoadStatusAtom,
  md5ToDocumentAtom,
  pathToMd5Atom,
  syncablePathsAtom,
} from '#renderer/features/project/documents.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { isOutsideScopeAtom, scopeGroupModeEnabledAtom } from '#renderer/features/project/scope-groups.ts';
import { fileGroupOf } from '#renderer/shared/components/icons/file-group.ts';
import { FileTypeIcon } from '#renderer/shared/components/icons/file-type-icon.tsx';
import { baseName } from '#renderer/shared/paths.ts';
import { FileBreadcrumb } from './file-breadcrumb.tsx';
import { FileContentView } from './file-content-view.tsx';
import type { CitationNavigation, CitationTarget } from './passage/citation-target.ts';
import { CitedPlaces } from './passage/cited-places.tsx';
import { InfoNotice } from './passage/info-notice.tsx';
import { PathLineEnd } from './path-line-end.ts';

declare module '#renderer/features/panels/panels.ts' {
  interface PanelStates {
    file: {
      /** Relative to the project folder. */
      filePath: string;
      /** Whether to show the text that was extracted from it. */
      preferParsedText?: boolean;
      /** The cited passage, and the click on its reference until the passage is shown. */
      citation?: CitationTarget;
      navigation?: CitationNavigation;
    };
  }
}

export const filePanelKind: PanelKind<'file'> = {
  name: ({ filePath }) => baseName(filePath),
  icon: ({ filePath }) => <FileTypeIcon group={fileGroupOf(filePath)} />,
  Content: FilePanel,
  isSlowToOpen: true,
  storedState: z.object({ filePath: z.string() }),
  keeper: null,
  useMenuItems: ({ filePath }) => useFileContextMenuItems({ filePath, variant: 'panelTab' }),
};

function FilePanel({ panel, pane, mouseEventsEnabled }: PanelContentProps<'file'>) {
  const pathToMd5 = useAtomValue(pathToMd5Atom);
  const md5ToDocument = useAtomValue(md5ToDocumentAtom);
  const [lineEnd, setLineEnd] = useState<HTMLElement | null>(null);
  const { t } = useTranslation('viewers');
  const { documentId, status, remark } = md5ToDocument?.get(pathToMd5?.get(panel.filePath) ?? '') ?? {};
  useContentOutsideGroup(panel.filePath, pathToMd5);
  const { citation } = panel;
  // The document stays open when its file is renamed or deleted.
  const isGone = useIsGone(panel.filePath) && documentId !== undefined;
  const hasChanged =
    citation?.documentId !== undefined && documentId !== undefined && citation.documentId !== documentId;
  return (
    <PathLineEnd value={lineEnd}>
      <FileBreadcrumb activePanel={panel} endRef={setLineEnd} />
      {remark && status === 'COMPLETED' && <InfoNotice text={describeFailure(remark)} />}
      {isGone && <InfoNotice text={t('fileNotInFolder')} />}
      {hasChanged && <InfoNotice text={t('citationSourceChanged')} />}
      {citation && !hasChanged && (
        <CitedPlaces citation={citation} onChange={(next) => updatePanel(panel, { citation: next })} />
      )}
      <FileContentView activePanel={panel} {...{ pane, pathToMd5, md5ToDocument, mouseEventsEnabled }} />
    </PathLineEnd>
  );
}

/** While a scope group is active, only its files are known. */
function useIsGone(filePath: string): boolean {
  const isFolderKnown = useAtomValue(fileTreeLoadStatusAtom) === 'ready';
  const isGroup = useAtomValue(scopeGroupModeEnabledAtom);
  const paths = useAtomValue(syncablePathsAtom);
  return isFolderKnown && !isGroup && !paths.has(filePath);
}

/** Updates of a scope group leave out other files, so the hash of an open file has to be requested. */
function useContentOutsideGroup(filePath: string, pathToMd5: ReadonlyMap<string, string> | null): void {
  const projectId = useAtomValue(projectIdAtom);
  const isFolderKnown = useAtomValue(fileTreeLoadStatusAtom) === 'ready';
  const isOutside = useAtomValue(isOutsideScopeAtom)(filePath);
  const isUnknown = isFolderKnown && isOutside && !pathToMd5?.has(filePath);
  useEffect(() => {
    // No file has this hash, so the current one comes with the next update.
    if (isUnknown && projectId !== null) void window.torvan.docSync.hasContent(projectId, filePath, '');
  }, [isUnknown, projectId, filePath]);
}
