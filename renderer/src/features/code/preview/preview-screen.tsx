import { type ComponentProps, useEffect, useRef } from 'react';
import { PREVIEW_PARTITION } from '#shared/code/preview-address.ts';
import styles from './preview-panel.module.css';

/** What is used of the element that shows other pages. */
interface WebView extends HTMLElement {
  src: string;
  reload(): void;
}

/** What the element tells of a page that could not be loaded, or of the one that it shows now. */
interface WebViewEvent extends Event {
  url: string;
  isMainFrame: boolean;
  errorCode: number;
  errorDescription: string;
}

/** Another address took its place. */
const ABORTED = -3;

/** An address to go to; the same one may be asked for again. */
export interface Destination {
  readonly url: string;
}

interface PreviewScreenProps extends ComponentProps<'div'> {
  destination: Destination;
  /** The page is loaded again whenever it changes. */
  reloadKey: number;
  onNavigate(url: string): void;
  onFailure(description: string): void;
}

/** A page of this computer. Windows that show no pages of others offer it to the browser. */
export function PreviewScreen({ destination, reloadKey, onNavigate, onFailure }: PreviewScreenProps) {
  const viewRef = useRef<WebView>(null);
  const isReady = useRef(false);

  useEffect(() => {
    const view = viewRef.current;
    if (!view) return;
    const listeners = new AbortController();
    const on = (event: string, listener: (event: WebViewEvent) => void) =>
      view.addEventListener(event, listener as EventListener, { signal: listeners.signal });
    on('dom-ready', () => {
      isReady.current = true;
    });
    on('did-navigate', ({ url }) => onNavigate(url));
    on('did-navigate-in-page', ({ url, isMainFrame }) => isMainFrame && onNavigate(url));
    on('did-fail-load', ({ isMainFrame, errorCode, errorDescription }) => {
      if (isMainFrame && errorCode !== ABORTED) onFailure(errorDescription);
    });
    return () => listeners.abort();
  }, [onNavigate, onFailure]);

  useEffect(() => {
    if (viewRef.current) viewRef.current.src = destination.url;
  }, [destination]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says when.
  useEffect(() => {
    if (isReady.current) viewRef.current?.reload();
  }, [reloadKey]);

  if (!canShowPages()) {
    return (
      <p className={styles.elsewhere}>
        <a href={destination.url} target="_blank" rel="noreferrer">
          {destination.url}
        </a>
      </p>
    );
  }
  return (
    <webview
      ref={viewRef as never}
      partition={PREVIEW_PARTITION}
      // Lets the main process open new windows of the page in its place. React would omit `true`.
      allowpopups={'true' as never}
      className={styles.page}
    />
  );
}

/** Only windows that were created for it know the element. */
function canShowPages(): boolean {
  return 'reload' in document.createElement('webview');
}
