import { useMemo } from 'react';
import { canonicalizeCanvasHtml } from '../model/html.ts';
import page from '../page/canvas-page.module.css';
import styles from './version-history.module.css';

/** A version as it was. What canvases can hold is all that is left of its markup, so nothing in it runs. */
export function VersionPage({ html }: { html: string }) {
  const content = useMemo(() => ({ __html: canonicalizeCanvasHtml(html) }), [html]);
  return (
    <div className={`${page.desk} ${styles.page}`}>
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: written anew by the editor's own schema */}
      <div className={page.page} inert dangerouslySetInnerHTML={content} />
    </div>
  );
}
