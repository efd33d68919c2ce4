import { ignoredReportTexts, prepareErrorReport } from '#shared/diagnostics/error-report.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { buildSettings } from '../config/build-settings.ts';

const log = areaLog('LOG');

const IGNORED_TEXTS = [...ignoredReportTexts, 'net::ERR_CERT_AUTHORITY_INVALID', 'SimpleURLLoaderWrapper'];

/** They would tell what people did and which documents they read. */
const UNWANTED_INTEGRATIONS = ['Breadcrumbs', 'BrowserSession'];

/** Sends the page's errors, printed ones included, to where a deployment collects them, if it does. */
export async function startErrorReports(): Promise<void> {
  const { errorReportingEnabled, errorReportingEndpoint } = buildSettings;
  if (!errorReportingEnabled || !errorReportingEndpoint) return;
  try {
    const { captureConsoleIntegration, init, rewriteFramesIntegration } = await import('@sentry/browser');
    init({
      dsn: errorReportingEndpoint,
      normalizeDepth: 6,
      dataCollection: { userInfo: false },
      integrations: (defaults) => [
        ...defaults.filter(({ name }) => !UNWANTED_INTEGRATIONS.includes(name)),
        captureConsoleIntegration({ levels: ['error'] }),
        // Where the page lies is of interest to nobody else.
        rewriteFramesIntegration({ root: new URL('.', location.href).href, prefix: 'app:///' }),
      ],
      beforeSend: ({ request: _request, ...report }) => prepareErrorReport(report, IGNORED_TEXTS),
    });
  } catch (error) {
    log.warn('오류 리포터 초기화 실패', error);
  }
}
