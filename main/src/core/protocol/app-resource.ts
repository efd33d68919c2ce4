import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { net } from 'electron';
import { areaLog } from '#shared/log/area-log.ts';
import { withoutQuery } from './without-query.ts';

const log = areaLog('AppProtocolService');

const START_PAGE = 'workspace.html';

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
    return path.extname(resource) === '.html' ? withSecurityPolicy(file, options.securityPolicy) : file;
  } catch (error) {
    log.error('에셋 로딩 실패', { appUrl: withoutQuery(url.href), filePath: resource }, error);
    return new Response('에셋 찾을 수 없음 (From AppProtocolService)', { status: 404 });
  }
}

function withSecurityPolicy({ body, headers }: Response, securityPolicy: string): Response {
  const pageHeaders = new Headers(headers);
  pageHeaders.set('content-security-policy', securityPolicy);
  return new Response(body, { headers: pageHeaders });
}
