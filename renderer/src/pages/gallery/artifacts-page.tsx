/*
 * Shows previews of six files side by side, each under its own id and panel. Ids follow the order
 * of the names, from '1' for `orders.csv` to '6' for `broken.docx`, so whoever answers for the
 * service has to keep to that order. The previews share one `QueryProvider`.
 */
import { ArtifactPreview } from '#renderer/features/viewers/artifact/artifact-preview.tsx';
import { QueryProvider } from '#renderer/shared/account/query-client.tsx';
import styles from './viewers-page.module.css';

/**
 * Given to the first file only: it is shown as version 2, and this names version 1 as the one
 * before.
 */
const updated = {
  kind: 'updated',
  previous: { artifactId: '1', filename: 'a.csv', versionNumber: 1 },
} as const;

/** The files that an answer may make. What the service says of them comes from whoever opens this page. */
export function ArtifactsPage() {
  return (
    <QueryProvider>
      <main className={styles.page}>
        {['orders.csv', 'prices.xlsx', 'letter.md', 'terms.pdf', 'slow.docx', 'broken.docx'].map(
          (filename, i) => (
            <section key={filename} className={styles.pane} data-file={filename}>
              <ArtifactPreview
                conversationId="1"
                artifactId={String(i + 1)}
                filename={filename}
                versionNumber={2}
                panelId={filename}
                versionNotice={i === 0 ? updated : undefined}
              />
            </section>
          ),
        )}
      </main>
    </QueryProvider>
  );
}
