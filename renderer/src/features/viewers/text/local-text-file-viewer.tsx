import { useMemo, useRef } from 'react';
import { CitationNotFoundNotice } from '../passage/citation-not-found-notice.tsx';
import type { CitationTarget } from '../passage/citation-target.ts';
import { DocumentTextView } from './document-text-view.tsx';
import { findCitationByteRange } from './find-citation.ts';
import { FindInText } from './find-in-text.tsx';
import styles from './local-text-file-viewer.module.css';
import { useTextFile } from './use-text-file.ts';

interface LocalTextFileViewerProps {
  filePath: string;
  format: 'markdown' | 'plain';
  citation?: CitationTarget;
  onContentSettled(error?: Error): void;
}

/** Shows a text that lies in the project's folder, with the passage that is cited. */
export function LocalTextFileViewer({
  filePath,
  format,
  citation,
  onContentSettled,
}: LocalTextFileViewerProps) {
  const { content, hasError } = useTextFile(filePath);
  const viewerRef = useRef<HTMLDivElement>(null);

  const quote = citation?.quotes.join('\n') ?? '';
  const textRanges = useMemo(
    () => citation?.textRanges ?? (content !== null && quote ? findCitationByteRange(content, quote) : []),
    [citation?.textRanges, content, quote],
  );

  return (
    <div ref={viewerRef} className={styles.viewer}>
      <FindInText viewerRef={viewerRef} content={content} />
      {content !== null && quote !== '' && textRanges.length === 0 && <CitationNotFoundNotice />}
      <DocumentTextView
        content={content}
        documentKey={filePath}
        hasError={hasError}
        format={format}
        textRanges={textRanges}
        citation={citation}
        onContentSettled={onContentSettled}
      />
    </div>
  );
}
