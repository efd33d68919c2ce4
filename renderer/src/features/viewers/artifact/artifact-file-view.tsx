/*
 * Picks the viewer for a finished preview by its kind: a frame for HTML, pages for PDF, a workbook
 * for Excel, and an image for what remains. The viewers are loaded on first use. HTML and PDF are
 * wrapped in Passages here, which ties a chosen part to the artifact, while the others stand in
 * PreviewContent.
 */
import { useState } from 'react';
import { loadLater } from '#renderer/shared/load-later.tsx';
import { PathLineEnd } from '../path-line-end.ts';
import styles from './artifact-preview.module.css';
import { downloadArtifact } from './download-artifact.ts';
import type { ArtifactFile } from './part/attach-file.ts';
import { Passages } from './part/passages.tsx';
import { PreviewContent } from './preview-content.tsx';
import type { PreviewFile } from './use-preview-file.ts';

/**
 * The import sits inside the function, so the code of a viewer is fetched only when a preview
 * needs it.
 */
const ArtifactWorkbook = loadLater(
  async () => (await import('./part/artifact-workbook.tsx')).ArtifactWorkbook,
);
const HtmlFrame = loadLater(async () => (await import('../html/html-frame.tsx')).HtmlFrame);
const ImageDocumentViewer = loadLater(
  async () => (await import('../image/image-document-viewer.tsx')).ImageDocumentViewer,
);
const PdfDocumentViewer = loadLater(
  async () => (await import('../pdf/pdf-document-viewer.tsx')).PdfDocumentViewer,
);

interface ArtifactFileViewProps {
  file: Extract<PreviewFile, { status: 'ready' }>;
  artifact: ArtifactFile;
  /** Known to no folder; its ending is the file's. */
  filePath: string;
  downloadUrl?: string;
  onFailure(): void;
}

/** Shows the file of a preview, with the means to choose a part of it. */
export function ArtifactFileView(props: ArtifactFileViewProps) {
  const { file, artifact, filePath, onFailure } = props;
  const { filename } = artifact;
  // Has to come first: HTML carries its markup in `file.html`, and the kinds below are read
  // through `objectUrl`.
  if (file.kind === 'html') {
    return (
      <Passages file={artifact}>
        <HtmlFrame html={file.html} title={filename} />
      </Passages>
    );
  }
  // What the remaining viewers share: a path to go by and the object URL from which the content is
  // drawn.
  const shown = { filePath, renderUrl: file.objectUrl };
  if (file.kind === 'pdf') return <Pages {...props} {...shown} />;
  return (
    <PreviewContent>
      {file.kind === 'excel' ? (
        <ArtifactWorkbook file={artifact} {...shown} />
      ) : (
        <ImageDocumentViewer {...shown} alt={filename} onContentSettled={(error) => error && onFailure()} />
      )}
    </PreviewContent>
  );
}

interface PagesProps extends Pick<ArtifactFileViewProps, 'artifact' | 'filePath' | 'downloadUrl'> {
  renderUrl: string;
}

/**
 * Holds the page in view, which the viewer reports, and passes it on as the slide if the artifact
 * was a presentation. 'deck.PPTX' on page 4 gives slide 4; 'report.pdf' gives none. Without a
 * download URL the viewer gets no download handler.
 */
function Pages({ artifact, downloadUrl, filePath, renderUrl }: PagesProps) {
  const { filename } = artifact;
  const [pageNumber, setPageNumber] = useState(1);
  // State instead of a ref: the element exists only after the first render, and setting it renders
  // again, so that PathLineEnd receives it. Until then the value is null.
  const [lineEnd, setLineEnd] = useState<HTMLElement | null>(null);
  return (
    <Passages
      file={artifact}
      slide={/\.pptx$/i.test(filename) ? pageNumber : undefined}
      // Takes its room before the pages load: they would lose the reader's place if their height changed later.
      line={<div ref={setLineEnd} className={styles.tools} />}
    >
      <PathLineEnd value={lineEnd}>
        <PdfDocumentViewer
          filePath={filePath}
          renderUrl={renderUrl}
          fileName={filename}
          onDownload={downloadUrl ? () => void downloadArtifact(downloadUrl) : undefined}
          onPageChange={setPageNumber}
        />
      </PathLineEnd>
    </Passages>
  );
}
