import { type ReactNode, type Ref, Suspense } from 'react';
import { ViewerErrorBoundary } from '../viewer-error-boundary.tsx';
import styles from './artifact-preview.module.css';
import { ArtifactPreviewLoading } from './artifact-preview-loading.tsx';

/** Holds what shows the file, which is loaded on first use. */
export function PreviewContent({ ref, children }: { ref?: Ref<HTMLDivElement>; children: ReactNode }) {
  return (
    <div ref={ref} className={styles.content}>
      <ViewerErrorBoundary>
        <Suspense fallback={<ArtifactPreviewLoading />}>{children}</Suspense>
      </ViewerErrorBoundary>
    </div>
  );
}
