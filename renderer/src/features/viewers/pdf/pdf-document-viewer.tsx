/*
 * Puts together the PDF viewer: toolbar, thumbnails, pages, scroll bar and notices about the cited
 * passage. One hook gives the view for the container element, another looks for the citation in
 * that view, and both have nothing at first. The container is rendered from the start, since its
 * ref is what the view is made with; a waiting sign accompanies it until the content counts as
 * shown. An error replaces all of it with a view that offers a retry.
 */
import { type PointerEvent, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import { baseName } from '#renderer/shared/paths.ts';
import { CitationNotFoundNotice } from '../passage/citation-not-found-notice.tsx';
import type { CitationTarget } from '../passage/citation-target.ts';
import { PictureBeingRead } from '../passage/picture-being-read.tsx';
import { useReadingPlace } from '../passage/use-reading-place.ts';
import type { Rendering } from '../rendering/rendering-reader.ts';
import { ViewerErrorView } from '../viewer-error-boundary.tsx';
import { dragToPan } from '../zoom/drag-to-pan.ts';
import type { CursorTool } from './page-modes.ts';
import { useCitedPassage } from './passage/use-cited-passage.ts';
import styles from './pdf-document-viewer.module.css';
import type { PdfView } from './pdf-view.ts';
import { RevealedPassage } from './revealed-passage.tsx';
import { ScrollBar } from './scroll-bar.tsx';
import { Thumbnails } from './thumbnails.tsx';
import { PdfToolbar } from './toolbar/pdf-toolbar.tsx';
import { usePdfView } from './use-pdf-view.ts';

interface PdfDocumentViewerProps extends Rendering {
  filePath: string;
  /** Of the document, for people. */
  fileName?: string;
  /** Downloads the original file if the viewer shows a converted one. */
  onDownload?(): void;
  citation?: CitationTarget;
  /**
   * Gets the error if there is one, and nothing once the content is shown.
   */
  onContentSettled?(error?: Error): void;
  /** Gets the number of the page on view. */
  onPageChange?(pageNumber: number): void;
}

/** Shows a PDF file, or what the service made one of, with its cited passage in view. */
export function PdfDocumentViewer({
  filePath,
  fileName = baseName(filePath),
  onDownload,
  citation,
  onContentSettled,
  onPageChange,
  ...rendering
}: PdfDocumentViewerProps) {
  const containerRef = useRef<HTMLDivElement>(null);
  const { view, error, retry } = usePdfView(containerRef, rendering);
  const passage = useCitedPassage(view, citation);
  const [showsThumbnails, setShowsThumbnails] = useState(false);
  const cursorTool = useCursorTool(view);
  // Without a citation the view is enough. With one, a first result must have come too, even one
  // without regions, so a passage that isn't found doesn't keep the pages waiting.
  const isShown = view !== undefined && (!citation || passage !== undefined);
  useReadingPlace(containerRef, filePath, { isReady: view !== undefined, isCited: citation !== undefined });

  // Tells nothing while the content is still pending. It also runs when the callback itself
  // changes, so a caller that passes a new function on each render is told again each time.
  useEffect(() => {
    if (error) onContentSettled?.(error);
    else if (isShown) onContentSettled?.();
  }, [error, isShown, onContentSettled]);

  useEffect(() => {
    if (!view || !onPageChange) return;
    // Doesn't compare with the last number, so the same page may be told again when something else
    // in the view changes.
    const tell = () => onPageChange(view.getState().pageNumber);
    // The page at the start is told at once, without waiting for a change.
    tell();
    return view.subscribe(tell);
  }, [view, onPageChange]);

  // Must stay below the hooks, which React needs to be called in the same order on each render.
  if (error) return <ViewerErrorView onRetry={retry} />;
  return (
    <div className={styles.viewer}>
      {view && (
        <PdfToolbar
          view={view}
          fileName={fileName}
          onDownload={onDownload}
          showsThumbnails={showsThumbnails}
          onToggleThumbnails={() => setShowsThumbnails(!showsThumbnails)}
        />
      )}
      {passage?.isBeingRead && <PictureBeingRead />}
      {passage?.regions.length === 0 && !passage.isBeingRead && <CitationNotFoundNotice />}
      <div className={styles.body}>
        {view && showsThumbnails && <Thumbnails view={view} />}
        <div className={styles.desk}>
          <div
            ref={containerRef}
            className={styles.pages}
            data-shown={isShown}
            data-cursor={cursorTool}
            onPointerDown={cursorTool === 'hand' ? moveByHand : undefined}
            role="document"
            // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys scroll it
            tabIndex={0}
            aria-label={fileName}
          >
            <div className="pdfViewer" />
          </div>
          {isShown && <ScrollBar scrollerRef={containerRef} />}
          {!isShown && (
            <div className={styles.pending}>
              <Pending />
            </div>
          )}
        </div>
      </div>
      {view && passage && <RevealedPassage view={view} passage={passage} />}
    </div>
  );
}

function useCursorTool(view: PdfView | undefined): CursorTool {
  // Until there is a view, the tool is `select`. When the view comes, the subscribing function
  // changes, and React subscribes to the view.
  return useSyncExternalStore(view?.subscribe ?? never, () => view?.getState().cursorTool ?? 'select');
}

/**
 * Kept outside the hook, since a new function on each render would make React subscribe again each
 * time.
 */
const never = () => () => {};

/** Links and notes on the pages stay what they are. */
function moveByHand({ currentTarget, target, nativeEvent }: PointerEvent<HTMLDivElement>): void {
  // The press often lands on an element inside the section, so its ancestors are searched too.
  if (!(target as Element).closest('.annotationLayer section')) dragToPan(currentTarget, nativeEvent);
}
