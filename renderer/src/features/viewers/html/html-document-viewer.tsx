/*
 * Fetches the source of a page and picks what stands in the pane: a failure text, a loading pane
 * or the frame with the content. The outcome is reported through one callback, with an error from
 * here or without one from the frame once its document has loaded.
 */
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { EmptyPane } from '../empty-pane.tsx';
import type { CitationTarget } from '../passage/citation-target.ts';
import type { Rendering } from '../rendering/rendering-reader.ts';
import styles from './html-document-viewer.module.css';
import { HtmlFrame } from './html-frame.tsx';
import { useHtmlSource } from './use-html-source.ts';

interface HtmlDocumentViewerProps extends Rendering {
  filePath: string;
  citation?: CitationTarget;
  onContentSettled?(error?: Error): void;
}

/** Shows a web page that lies in the project's folder. */
export function HtmlDocumentViewer({
  filePath,
  citation,
  onContentSettled,
  ...rendering
}: HtmlDocumentViewerProps) {
  const { t } = useTranslation('viewers');
  const { content, hasError } = useHtmlSource(filePath, rendering);

  useEffect(() => {
    // Reported in an effect, since a parent's callback may set state and must not run during
    // rendering.
    if (hasError) onContentSettled?.(new Error('문서 본문을 읽지 못했습니다.'));
  }, [hasError, onContentSettled]);

  if (hasError) return <p className={styles.failed}>{t('fileLoadFailed')}</p>;
  // Null without an error means that the source is still on its way. An empty file is an empty
  // string and goes on to the frame.
  if (content === null) return <EmptyPane isLoading />;
  return <HtmlFrame html={content} title={filePath} citation={citation} onShown={onContentSettled} />;
}
