import {
  captureConsoleIntegration,
  createStackParser,
  createTransport,
  dedupeIntegration,
  type ErrorEvent,
  getCurrentScope,
  linkedErrorsIntegration,
  setCurrentClient,
} from '@sentry/core';
import { nodeStackLineParser, ServerRuntimeClient } from '@sentry/core/server';
import { app, session } from 'electron';
import { getApplicationVersion } from '#main/core/application-version.ts';
import { ignoredReportTexts, prepareErrorReport, textOfReport } from '#shared/diagnostics/error-report.ts';
import type { ErrorReporter } from './error-reporter.ts';

const FLUSH_LIMIT_MS = 2000;

interface RemoteErrorReporterOptions {
  endpoint: string;
  sessionPartition: string;
}

/** Reports all printed errors and uncaught exceptions to the endpoint of the deployment. */
export function createRemoteErrorReporter({
  endpoint,
  sessionPartition,
}: RemoteErrorReporterOptions): ErrorReporter {
  const client = new ServerRuntimeClient({
    dsn: endpoint,
    release: getApplicationVersion(),
    runtime: { name: 'node', version: process.version },
    normalizeDepth: 6,
    stackParser: createStackParser(nodeStackLineParser()),
    integrations: [
      captureConsoleIntegration({ levels: ['error'] }),
      dedupeIntegration(),
      linkedErrorsIntegration(),
    ],
    beforeSend: (report) => prepareMainReport(report),
    transport: (options) =>
      createTransport(options, async ({ body }) => {
        // Sessions are not available before.
        await app.whenReady();
        const { status, headers } = await session.fromPartition(sessionPartition).fetch(options.url, {
          method: 'POST',
          body: body as string,
          credentials: 'omit',
        });
        return {
          statusCode: status,
          headers: {
            'x-sentry-rate-limits': headers.get('x-sentry-rate-limits'),
            'retry-after': headers.get('retry-after'),
          },
        };
      }),
  });
  setCurrentClient(client);
  client.init();
  process.on('uncaughtExceptionMonitor', (error) => client.captureException(error));

  return {
    sendMessage(message, { level, extra }) {
      const captureContext = { extra: { ...extra } };
      client.captureMessage(message, level, { captureContext }, getCurrentScope());
    },
    setUser: (user) => void getCurrentScope().setUser(user),
    async flush() {
      await client.flush(FLUSH_LIMIT_MS);
    },
  };
}

/** Reports are grouped by their area tag, as console lines are. */
export function prepareMainReport(report: ErrorEvent): ErrorEvent | null {
  const tag = /^\[([^\]]+)\]/.exec(textOfReport(report))?.[1];
  const prepared = prepareErrorReport(report, [...ignoredReportTexts, 'net::ERR_CACHE_MISS']);
  return prepared && tag ? { ...prepared, fingerprint: [tag] } : prepared;
}
