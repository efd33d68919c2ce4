import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { installConsoleBridge } from './console-bridge.ts';
import { DuplicateSuppressor } from './duplicate-suppressor.ts';
import { summarizePageError } from './page-error.ts';
import { rendererLogger } from './renderer-logger.ts';

const SUPPRESSED_REPORT_INTERVAL_MS = 60_000;

const duplicates = new DuplicateSuppressor();

/** Records by itself what goes wrong in the page. Returns its remover. */
export function installRendererCollectors(): () => void {
  const removeConsoleBridge = installConsoleBridge({
    process: 'renderer',
    log: (record) => rendererLogger.log(record),
  });
  const listeners = new AbortController();
  const { signal } = listeners;
  // Failed loads of elements do not bubble.
  window.addEventListener('error', reportErrorEvent, { signal, capture: true });
  window.addEventListener('unhandledrejection', reportRejection, { signal });
  window.addEventListener('pagehide', leavePage, { signal });
  window.addEventListener('beforeunload', leavePage, { signal });
  const timer = setInterval(reportSuppressedDuplicates, SUPPRESSED_REPORT_INTERVAL_MS);

  rendererLogger.info({
    channel: 'app',
    module: 'renderer',
    event: 'renderer_collectors_started',
    payload: { href: location.pathname },
  });

  return () => {
    if (signal.aborted) return;
    listeners.abort();
    clearInterval(timer);
    reportSuppressedDuplicates();
    removeConsoleBridge();
  };
}

function leavePage(): void {
  reportSuppressedDuplicates();
  rendererLogger.flush();
}

function reportSuppressedDuplicates(): void {
  for (const [fingerprint, droppedCount] of duplicates.takeSuppressed()) {
    rendererLogger.warn({
      channel: 'diagnostic',
      module: 'diagnostics.renderer',
      event: 'collector_duplicate_suppressed',
      fingerprint,
      droppedCount,
    });
  }
}

function reportErrorEvent({ error, target, filename, lineno, colno }: ErrorEvent): void {
  if (error) reportPageError('browser.global_error', error, { filename, lineno, colno });
  else reportResourceError(target);
}

function reportRejection(event: PromiseRejectionEvent): void {
  // The spreadsheet viewer refuses an editing command in this way; nothing is wrong.
  if (event.reason?.name === 'ReadonlyModeBlock') event.preventDefault();
  else reportPageError('browser.unhandled_rejection', event.reason);
}

function reportPageError(event: string, error: unknown, place?: object): void {
  const summary = summarizePageError(error);
  const { message } = summary;
  const fingerprint = `${event}.${message}`;
  const payload = { ...summary, ...place };
  duplicates.suppressDuplicate(fingerprint, () =>
    rendererLogger.error({ channel: 'app', module: 'browser', event, message, fingerprint, payload }),
  );
}

function reportResourceError(target: EventTarget | null): void {
  const address = addressOf(target);
  if (!address || !(target instanceof Element)) return;
  const kind = target.tagName.toLowerCase();
  const url = shortenAddress(address);
  const fingerprint = `browser.resource_error.${kind}.${url}`;
  duplicates.suppressDuplicate(fingerprint, () =>
    rendererLogger.warn({
      channel: 'app',
      module: 'browser',
      event: 'browser.resource_error',
      message: `${kind} resource failed`,
      fingerprint,
      payload: { kind, url },
    }),
  );
}

function addressOf(target: EventTarget | null): string | undefined {
  if (target instanceof HTMLImageElement) return target.currentSrc || target.src;
  if (target instanceof HTMLScriptElement) return target.src;
  if (target instanceof HTMLLinkElement) return target.href;
  return undefined;
}

/** Queries carry signatures and tokens; they never leave the page. */
function shortenAddress(address: string): string {
  const url = URL.parse(address);
  if (!url) return address.slice(0, diagnosticsRuntimeLimits.resourceUrlPreviewMaxChars);
  return `${url.protocol}//${url.host}${url.pathname.slice(0, diagnosticsRuntimeLimits.resourceUrlPreviewMaxChars)}`;
}
