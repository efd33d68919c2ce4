import type { BuildSettings } from '#shared/settings/build-settings.ts';
import { HTML_DOCUMENT_ORIGIN, PAGE_ORIGIN } from './app-url.ts';

/**
 * What the application's pages may load and reach: themselves, the service and the assets host.
 * The pages show other people's documents and an agent's answers, so this holds even where one of
 * them slips through as markup. Markup loads own files from their folder only: `/proxy`, of the same origin,
 * would carry what it is asked to any site.
 */
export function pageSecurityPolicy(settings: BuildSettings): string {
  const { apiBaseUrl, assetsBaseUrl, errorReportingEnabled, errorReportingEndpoint } = settings;
  const service = new URL(apiBaseUrl).origin;
  const errorReports = errorReportingEnabled && URL.parse(errorReportingEndpoint)?.origin;
  const assets = new URL(assetsBaseUrl).origin;
  const ownFiles = `${PAGE_ORIGIN}/assets/`;
  return [
    `default-src ${ownFiles}`,
    `script-src ${ownFiles}`,
    `style-src ${ownFiles} 'unsafe-inline'`,
    `img-src ${ownFiles} data: blob: ${assets}`,
    `font-src ${ownFiles} data:`,
    `media-src ${ownFiles} blob: ${assets}`,
    `worker-src ${ownFiles} ${PAGE_ORIGIN}/ocr/ blob:`,
    `connect-src 'self' blob: ${service} ${assets}${errorReports ? ` ${errorReports}` : ''}`,
    `frame-src ${HTML_DOCUMENT_ORIGIN}`,
    `object-src 'none'`,
    `base-uri 'none'`,
    `form-action 'none'`,
  ].join('; ');
}

/** HTML documents of the user may run their inline scripts and styles, but have no network access. */
export const htmlDocumentCsp =
  "default-src 'none'; script-src 'unsafe-inline'; img-src data:; style-src 'unsafe-inline'; font-src data:; media-src data:; form-action 'none'; base-uri 'none'";

/** Remote files may only be fetched. Opened as a document they would run with the origin of the pages. */
export const remoteFileCsp = "default-src 'none'; sandbox";
