import { useAtomValue } from 'jotai';
import { lazy, type ReactNode, Suspense, useCallback, useEffect } from 'react';
import type { ProjectDocument } from '#shared/ipc/namespaces/doc-sync.ts';
import type { PaneId, Panel } from '../page-values/panels.ts';
import { projectIdAtom } from '../page-values/project.ts';
import { EmptyPane } from './empty-pane.tsx';
import { useRenderUrl } from './rendering/use-render-url.ts';
import { ViewerErrorBoundary } from './viewer-error-boundary.tsx';
import { isNonTextViewer, viewerKindForPath } from './viewer-kind.ts';
import { ViewerLoadErrorView } from './viewer-load-error-view.tsx';

const ExcelViewer = lazy(async () => ({ default: (await import('./excel/excel-viewer.tsx')).ExcelViewer }));
const HtmlDocumentViewer = lazy(async () => ({
  default: (await import('./html/html-document-viewer.tsx')).HtmlDocumentViewer,
}));
const ImageDocumentViewer = lazy(async () => ({
  default: (await import('./image/image-document-viewer.tsx')).ImageDocumentViewer,
}));
const LocalTextFileViewer = lazy(async () => ({
  default: (await import('./text/local-text-file-viewer.tsx')).LocalTextFileViewer,
}));
const PdfDocumentViewer = lazy(async () => ({
  default: (await import('./pdf/pdf-document-viewer.tsx')).PdfDocumentViewer,
}));

interface DocumentViewProps {
  pane: PaneId;
  panel: Panel;
  filePath: string;
  document: ProjectDocument;
}

/** Chooses the viewer for a document that the service knows, and tells a click on a reference how it ends. */
export function DocumentView({ pane, panel, filePath, document }: DocumentViewProps) {
  const { navigation, citation } = panel;
  const { documentId, status } = document;
  const projectId = useAtomValue(projectIdAtom);
  const fileKind = panel.preferParsedText ? 'markdown' : viewerKindForPath(filePath);
  const needsRenderUrl = projectId !== null && status === 'COMPLETED' && isNonTextViewer(fileKind);
  const { renderUrlQuery, renewRenderUrl } = useRenderUrl({ projectId, documentId, enabled: needsRenderUrl });
  const { render_url: renderUrl, prefer_parsed_text: prefersText } = renderUrlQuery.data ?? {};

  const isText = !isNonTextViewer(fileKind) || prefersText;
  const hasNoAddress = needsRenderUrl && !renderUrlQuery.isPending && !renderUrl && !isText;
  const isOfThisDocument = citation?.documentId === undefined || citation.documentId === documentId;

  const settle = useCallback((error?: Error) => navigation?.settle(error), [navigation]);
  const settleContent = useCallback((error?: Error) => navigation?.settle(error, 'content'), [navigation]);

  const obstacle = !isOfThisDocument
    ? '인용을 해석한 문서가 변경되었습니다.'
    : status === 'FAILED'
      ? '문서 처리가 실패했습니다.'
      : hasNoAddress && fileKind !== 'html'
        ? '문서 표시 주소를 읽지 못했습니다.'
        : undefined;
  useEffect(() => {
    if (obstacle && navigation && !navigation.signal.aborted) navigation.settle(new Error(obstacle));
  }, [obstacle, navigation]);

  if (status !== 'COMPLETED') return <EmptyPane />;

  const file = {
    filePath,
    citation: isOfThisDocument && !navigation?.signal.aborted ? citation : undefined,
  };
  const ownKey = `${filePath}\n${documentId}`;
  const paneKey = `${pane}\n${ownKey}`;
  const rendering = { renderUrl: renderUrl ?? '', renewRenderUrl };

  let viewer: ReactNode;
  if (fileKind === 'html') {
    viewer = <HtmlDocumentViewer key={ownKey} {...file} {...rendering} onContentSettled={settleContent} />;
  } else if (isText) {
    const format = fileKind === 'markdown' || prefersText ? 'markdown' : 'plain';
    viewer = <LocalTextFileViewer key={ownKey} {...file} format={format} onContentSettled={settleContent} />;
  } else if (hasNoAddress) {
    const { refetch, isFetching } = renderUrlQuery;
    return <ViewerLoadErrorView onRetry={refetch} retrying={isFetching} />;
  } else if (!renderUrl) {
    return <EmptyPane isLoading={needsRenderUrl} />;
  } else {
    const kind = viewerKindForPath(filePath, renderUrl);
    if (kind === 'excel') {
      viewer = <ExcelViewer key={paneKey} {...file} {...rendering} onContentSettled={settle} />;
    } else if (kind === 'image') {
      viewer = (
        <ImageDocumentViewer key={paneKey} {...file} {...rendering} onContentSettled={settleContent} />
      );
    } else viewer = <PdfDocumentViewer key={paneKey} {...file} {...rendering} onContentSettled={settle} />;
  }
  return (
    <ViewerErrorBoundary key={paneKey} onError={settle}>
      <Suspense fallback={<EmptyPane isLoading />}>{viewer}</Suspense>
    </ViewerErrorBoundary>
  );
}
