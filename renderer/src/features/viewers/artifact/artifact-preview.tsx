/*
 * Shows a preview of one created file, with a notice above it when its panel has changed versions.
 * The inner component asks for a description of the preview, and usePreviewFile turns that into a
 * file with a status. Text and tables need just the description and are drawn before the file's
 * status counts; other kinds wait until the file is ready. Failures and long waits lead to a
 * message whose button asks again.
 */
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { loadLater } from '#renderer/shared/load-later.tsx';
import { ArtifactFileView } from './artifact-file-view.tsx';
import styles from './artifact-preview.module.css';
import { ArtifactPreviewLoading } from './artifact-preview-loading.tsx';
import { ArtifactTablePreview } from './artifact-table-preview.tsx';
import { ArtifactVersionNotice } from './artifact-version-notice.tsx';
import type { ArtifactVersionNotice as Notice } from './artifact-versions.ts';
import { Passages } from './part/passages.tsx';
import { usePreview } from './use-preview.ts';
import { previewFilePath, usePreviewFile } from './use-preview-file.ts';

/**
 * The dynamic import leaves the text viewer out of what loads together with this module.
 */
const DocumentTextView = loadLater(
  async () => (await import('../text/document-text-view.tsx')).DocumentTextView,
);

interface ArtifactPreviewProps {
  conversationId: string;
  artifactId: string;
  filename: string;
  /** The first version of the file; its versions are one preview. */
  rootArtifactId?: string;
  versionNumber?: number;
  downloadUrl?: string;
  isDraft?: boolean;
  /**
   * The notice needs this id to know which panel to update, so without it no notice appears.
   */
  panelId?: string;
  versionNotice?: Notice;
}

/** Shows a file that an answer made, and leads between its versions. */
export function ArtifactPreview({ panelId, versionNotice, isDraft, ...artifact }: ArtifactPreviewProps) {
  const { t } = useTranslation('chat');
  // The default of 1 reaches the notice alone, since Preview gets the artifact as it was passed.
  const { conversationId, rootArtifactId, artifactId, filename, downloadUrl, versionNumber = 1 } = artifact;
  return (
    <div className={styles.frame}>
      {panelId && versionNotice && (
        <ArtifactVersionNotice
          panelId={panelId}
          notice={versionNotice}
          current={{ artifactId, filename, downloadUrl, versionNumber, isDraft }}
        />
      )}
      {isDraft && <p className={styles.note}>{t('presentationSemanticBoundary')}</p>}
      <Preview
        key={[conversationId, ...(rootArtifactId ? [rootArtifactId] : [artifactId, filename])].join('\n')}
        {...artifact}
      />
    </div>
  );
}

/**
 * Its key holds rootArtifactId if there is one, so a switch between versions keeps this instance
 * and its state. Otherwise the key holds artifactId and filename, and another file starts afresh.
 */
function Preview({ downloadUrl, rootArtifactId, ...artifact }: ArtifactPreviewProps) {
  const { t } = useTranslation('viewers');
  const { preview, hasFailed, isTakingLonger, askedAt, askAgain } = usePreview(artifact, downloadUrl);
  const [file, setFile] = usePreviewFile(preview, askedAt);
  const { conversationId, artifactId, filename } = artifact;
  /** All versions share it, and so the reader's place. */
  const filePath = `artifact-preview:${conversationId}:${rootArtifactId ?? artifactId}:${filename}`;

  // An empty string is still a text to show, so the test is for undefined.
  if (preview?.kind === 'text' && preview.text_content !== undefined && !hasFailed) {
    return (
      <>
        {preview.truncated && <p className={styles.note}>{t('previewTextTruncated')}</p>}
        <Passages file={artifact}>
          <DocumentTextView
            content={preview.text_content}
            documentKey={filePath}
            hasError={false}
            format={preview.text_format === 'markdown' ? 'markdown' : 'plain'}
          />
        </Passages>
      </>
    );
  }
  if (preview?.kind === 'table' && preview.table_url) {
    return <ArtifactTablePreview file={artifact} tableUrl={preview.table_url} />;
  }

  const isRefused = hasFailed || preview?.status === 'failed' || preview?.status === 'unavailable';
  // Once the preview has a file path, the long wait no longer counts, because what remains is to
  // load that file.
  const isOverdue = isTakingLonger && !previewFilePath(preview);
  if (isRefused || file.status === 'failed' || isOverdue) {
    return (
      <div className={styles.message}>
        <p>{t(isTakingLonger && !isRefused ? 'previewTakingLonger' : 'previewUnavailable')}</p>
        <Button
          onClick={() => {
            // A status left at 'failed' would keep this message on view, so it is reset before the
            // new request.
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

  // A viewer that reports a failure sets the status to 'failed', which leads back to the message
  // above.
  return (
    <>
      {file.kind === 'pdf' && preview?.truncated && (
        <p className={styles.note}>{t('previewFirstPagesOnly', { pages: preview.page_count ?? 0 })}</p>
      )}
      <ArtifactFileView
        file={file}
        artifact={artifact}
        filePath={filePath}
        downloadUrl={downloadUrl}
        onFailure={() => setFile({ status: 'failed' })}
      />
    </>
  );
}
