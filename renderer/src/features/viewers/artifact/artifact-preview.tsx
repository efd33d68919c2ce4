import { type ReactNode, type Ref, Suspense, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { loadLater } from '#renderer/shared/load-later.tsx';
import { ViewerErrorBoundary } from '../viewer-error-boundary.tsx';
import styles from './artifact-preview.module.css';
import { ArtifactPreviewLoading } from './artifact-preview-loading.tsx';
import { ArtifactTablePreview } from './artifact-table-preview.tsx';
import { ArtifactVersionNotice } from './artifact-version-notice.tsx';
import type { ArtifactVersionNotice as Notice } from './artifact-versions.ts';
import { downloadArtifact } from './download-artifact.ts';
import type { ArtifactFile } from './part/attach-file.ts';
import { PassageBar } from './part/passage-bar.tsx';
import { usePreview } from './use-preview.ts';
import { type PreviewFile, previewFilePath, usePreviewFile } from './use-preview-file.ts';

const DocumentTextView = loadLater(
  async () => (await import('../text/document-text-view.tsx')).DocumentTextView,
);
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

interface ArtifactPreviewProps {
  conversationId: string;
  artifactId: string;
  filename: string;
  /** The first version of the file; its versions are one preview. */
  rootArtifactId?: string;
  versionNumber?: number;
  downloadUrl?: string;
  panelId?: string;
  versionNotice?: Notice;
}

/** Shows a file that an answer made, and leads between its versions. */
export function ArtifactPreview({ panelId, versionNotice, ...artifact }: ArtifactPreviewProps) {
  const { conversationId, rootArtifactId, artifactId, filename, downloadUrl, versionNumber = 1 } = artifact;
  return (
    <div className={styles.frame}>
      {panelId && versionNotice && (
        <ArtifactVersionNotice
          panelId={panelId}
          notice={versionNotice}
          current={{ artifactId, filename, downloadUrl, versionNumber }}
        />
      )}
      <Preview
        key={[conversationId, ...(rootArtifactId ? [rootArtifactId] : [artifactId, filename])].join('\n')}
        {...artifact}
      />
    </div>
  );
}

function Preview({ downloadUrl, rootArtifactId, ...artifact }: ArtifactPreviewProps) {
  const { t } = useTranslation('viewers');
  const { preview, hasFailed, isTakingLonger, askedAt, askAgain } = usePreview(artifact, downloadUrl);
  const [file, setFile] = usePreviewFile(preview, askedAt);
  const [content, setContent] = useState<HTMLElement | null>(null);

  if (preview?.kind === 'text' && preview.text_content !== undefined && !hasFailed) {
    return (
      <>
        {preview.truncated && <p className={styles.note}>{t('previewTextTruncated')}</p>}
        <PassageBar file={artifact} content={content} />
        <Content ref={setContent}>
          <DocumentTextView
            content={preview.text_content}
            documentKey={artifact.artifactId}
            hasError={false}
            format={preview.text_format === 'markdown' ? 'markdown' : 'plain'}
          />
        </Content>
      </>
    );
  }
  if (preview?.kind === 'table' && preview.table_url) {
    return <ArtifactTablePreview file={artifact} tableUrl={preview.table_url} />;
  }

  const isRefused = hasFailed || preview?.status === 'failed' || preview?.status === 'unavailable';
  const isOverdue = isTakingLonger && !previewFilePath(preview);
  if (isRefused || file.status === 'failed' || isOverdue) {
    return (
      <div className={styles.message}>
        <p>{t(isTakingLonger && !isRefused ? 'previewTakingLonger' : 'previewUnavailable')}</p>
        <Button
          onClick={() => {
            setFile({ status: 'loading' });
            askAgain();
          }}
        >
          {t('checkPreviewAgain')}
        </Button>
      </div>
    );
  }
  if (file.status !== 'ready') return <ArtifactPreviewLoading />;

  const { conversationId, artifactId, filename } = artifact;
  return (
    <>
      {file.kind === 'pdf' && preview?.truncated && (
        <p className={styles.note}>{t('previewFirstPagesOnly', { pages: preview.page_count ?? 0 })}</p>
      )}
      {(file.kind === 'pdf' || file.kind === 'html') && <PassageBar file={artifact} content={content} />}
      <Content ref={setContent}>
        <FileViewer
          file={file}
          artifact={artifact}
          filePath={`artifact-preview:${conversationId}:${rootArtifactId ?? artifactId}:${filename}`}
          downloadUrl={downloadUrl}
          onFailure={() => setFile({ status: 'failed' })}
        />
      </Content>
    </>
  );
}

interface FileViewerProps {
  file: Extract<PreviewFile, { status: 'ready' }>;
  artifact: ArtifactFile;
  /** Known to no folder; its ending is the file's. */
  filePath: string;
  downloadUrl?: string;
  onFailure(): void;
}

function FileViewer({ file, artifact, filePath, downloadUrl, onFailure }: FileViewerProps) {
  const { filename } = artifact;
  if (file.kind === 'html') return <HtmlFrame html={file.html} title={filename} />;
  const shown = { filePath, renderUrl: file.objectUrl };
  if (file.kind === 'excel') return <ArtifactWorkbook file={artifact} {...shown} />;
  if (file.kind === 'pdf') {
    const onDownload = downloadUrl ? () => void downloadArtifact(downloadUrl) : undefined;
    return <PdfDocumentViewer {...shown} fileName={filename} onDownload={onDownload} />;
  }
  return <ImageDocumentViewer {...shown} alt={filename} onContentSettled={(error) => error && onFailure()} />;
}

/** What shows the file loads on first use. */
function Content({ ref, children }: { ref: Ref<HTMLDivElement>; children: ReactNode }) {
  return (
    <div ref={ref} className={styles.content}>
      <ViewerErrorBoundary>
        <Suspense fallback={<ArtifactPreviewLoading />}>{children}</Suspense>
      </ViewerErrorBoundary>
    </div>
  );
}
