import { protocol, session } from 'electron';
import { areaLog } from '#shared/log/area-log.ts';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import { getAppResourceResponse } from './app-resource.ts';
import { APP_SCHEME, HTML_DOCUMENT_HOST } from './app-url.ts';
import { getHtmlDocumentResponse } from './html-document-shell.ts';
import { guardPermissions } from './permissions.ts';
import { getProxyResponse, type ProxyOptions } from './proxy.ts';
import { pageSecurityPolicy } from './security-policy.ts';
import { withoutQuery } from './without-query.ts';

const log = areaLog('AppProtocolService');

const IGNORABLE_REQUEST_ERRORS = new Set(['net::ERR_CACHE_MISS']);

export interface AppProtocolServiceOptions {
  /** Contains one HTML page per window type, and the assets. */
  rendererDistPath: string;
  settings: BuildSettings;
}

/**
 * Serves the application's pages over `app://`. Create it before the application is ready: privileged schemes
 * can only be declared until then.
 */
export class AppProtocolService {
  readonly #rendererDistPath: string;
  readonly #settings: BuildSettings;

  constructor({ rendererDistPath, settings }: AppProtocolServiceOptions) {
    this.#rendererDistPath = rendererDistPath;
    this.#settings = settings;
    protocol.registerSchemesAsPrivileged([
      {
        scheme: APP_SCHEME,
        privileges: {
          standard: true,
          secure: true,
          supportFetchAPI: true,
          allowServiceWorkers: true,
          // Lets Chromium cache compiled scripts between runs.
          codeCache: true,
          stream: true,
        },
      },
    ]);
  }

  async init(): Promise<void> {
    const sharedSession = session.fromPartition(this.#settings.sharedSessionPartition);
    sharedSession.webRequest.onErrorOccurred(({ url, error }) => {
      if (IGNORABLE_REQUEST_ERRORS.has(error)) return;
      log.warn('요청 실패', { url: withoutQuery(url), error });
    });
    guardPermissions(sharedSession);
    const fetch = sharedSession.fetch.bind(sharedSession);
    sharedSession.protocol.handle(APP_SCHEME, (request) => this.#respond(request, fetch));
  }

  #respond(request: Request, fetch: ProxyOptions['fetch']): Response | Promise<Response> {
    const url = new URL(request.url);
    if (url.host === HTML_DOCUMENT_HOST) return getHtmlDocumentResponse(url);
    if (url.pathname === '/proxy') return getProxyResponse(url, request.headers, { fetch });
    if (url.pathname === '/build-settings.json') return Response.json(this.#settings);
    return getAppResourceResponse(url, {
      rendererDistPath: this.#rendererDistPath,
      securityPolicy: pageSecurityPolicy(this.#settings),
    });
  }
}
