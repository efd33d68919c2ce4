import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { net } from 'electron';
import { areaLog } from '#shared/log/area-log.ts';
import { withoutQuery } from './without-query.ts';

const log = areaLog('AppProtocolService');

const START_PAGE = 'workspace.html';
/** The bundler puts a hash of the content into the names of assets, such as `workspace-BWoCcBBm.js`. */
const NAMED_BY_CONTENT = /[\\/]assets[\\/][^\\/]+-[\w-]{8}\.\w+$/;
const KEPT_FOR_EVER = 'max-age=31536000, immutable';

export interface AppResourceOptions {
  rendererDistPath: string;
  /** Sent with every HTML page. */
  securityPolicy: string;
}

/** Maps an address to a file; refuses paths outside the output directory. */
function mapToAppResource({ pathname }: URL, rendererDistPath: string): string | Response {
  const filePath = path.resolve(rendererDistPath, pathname === '/' ? START_PAGE : pathname.slice(1));
  const relativePath = path.relative(rendererDistPath, filePath);
  if (relativePath.startsWith('..') || path.isAbsolute(relativePath)) {
    return new Response('에셋 경로 탈출 차단 (From AppProtocolService)', { status: 403 });
  }
  return filePath;
}

export async function getAppResourceResponse(url: URL, options: AppResourceOptions): Promise<Response> {
  const resource = mapToAppResource(url, options.rendererDistPath);
  if (resource instanceof Response) return resource;
  try {
    const file = await net.fetch(pathToFileURL(resource).href);
    if (path.extname(resource) === '.html') {
      return withHeader(file, 'content-security-policy', options.securityPolicy);
    }
    return NAMED_BY_CONTENT.test(resource) ? withHeader(file, 'cache-control', KEPT_FOR_EVER) : file;
  } catch (error) {
    log.error('에셋 로딩 실패', { appUrl: withoutQuery(url.href), filePath: resource }, error);
    return new Response('에셋 찾을 수 없음 (From AppProtocolService)', { status: 404 });
  }
}

function withHeader({ body, headers }: Response, name: string, value: string): Response {
  const extended = new Headers(headers);
  extended.set(name, value);
  return new Response(body, { headers: extended });
}
