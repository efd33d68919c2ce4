import { type ComponentProps, useEffect, useRef } from 'react';
import { canShowPages, isPageMissing, listenTo, type WebView } from '#renderer/shared/web-view.ts';
import { PREVIEW_PARTITION } from '#shared/code/preview-address.ts';
import styles from './preview-panel.module.css';

/** An address to open. A new object opens it again, even if the address is the same. */
export interface Destination {
  readonly url: string;
  /** The same address with the key that the folder's server asks for. */
  readonly address: string;
}

interface PreviewScreenProps extends ComponentProps<'div'> {
  destination: Destination;
  /** The page is reloaded when this changes. */
  reloadKey: number;
  onNavigate(url: string): void;
  onFailure(description: string): void;
}

/** Shows a local page. Where web views are not available, it shows a link to open the page in the browser. */
export function PreviewScreen({ destination, reloadKey, onNavigate, onFailure }: PreviewScreenProps) {
  const viewRef = useRef<WebView>(null);
  const isReady = useRef(false);

  useEffect(() => {
    const view = viewRef.current;
    if (!view) return;
    const listeners = new AbortController();
    const { signal } = listeners;
    const setReady = () => {
      isReady.current = true;
    };
    listenTo(view, 'dom-ready', setReady, { signal });
    listenTo(view, 'did-navigate', ({ url }) => onNavigate(url), { signal });
    listenTo(view, 'did-navigate-in-page', ({ url, isMainFrame }) => isMainFrame && onNavigate(url), {
      signal,
    });
    listenTo(view, 'did-fail-load', (load) => isPageMissing(load) && onFailure(load.errorDescription), {
      signal,
    });
    return () => listeners.abort();
  }, [onNavigate, onFailure]);

  useEffect(() => {
    if (viewRef.current) viewRef.current.src = destination.address;
  }, [destination]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: reloads the page when the key changes.
  useEffect(() => {
    if (isReady.current) viewRef.current?.reload();
  }, [reloadKey]);

  if (!canShowPages()) {
    return (
      <p className={styles.elsewhere}>
        <a href={destination.address} target="_blank" rel="noreferrer">
          {destination.url}
        </a>
      </p>
    );
  }
  return (
    <webview
      ref={viewRef as never}
      partition={PREVIEW_PARTITION}
      // Needed so that the main process can open the page's new windows in the same view. React would omit `true`.
      allowpopups={'true' as never}
      className={styles.page}
    />
  );
}
