import { withinTimeLimit } from '#shared/async/within-time-limit.ts';
import { readBeginning } from '#shared/http/read-beginning.ts';
import type { OgMetadata } from '#shared/ipc/namespaces/link-metadata.ts';
import { dedupeConsoleLogger } from '../../core/diagnostics/dedupe-console-logger.ts';
import type { ProxiedFetch } from '../../core/net/proxied-fetch.ts';
import { withoutQuery } from '../../core/protocol/without-query.ts';
import { extractOgMetadata } from './extract-og-metadata.ts';

const QUIET_DELAY_MS = 1000;
const TIME_LIMIT_MS = 10_000;
/** Metadata is at the beginning of a page. */
const MAX_HTML_BYTES = 2 * 1024 * 1024;
/** Some sites send metadata only to browsers. */
const USER_AGENT = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36';

/** Fetches the metadata of links. */
export class OgMetadataFetcher {
  readonly #fetch: ProxiedFetch;

  constructor(fetch: ProxiedFetch) {
    this.#fetch = fetch;
  }

  /** Null if there is none. */
  async fetch(url: string): Promise<OgMetadata | null> {
    if (!this.isValidUrl(url)) {
      dedupeConsoleLogger.warn('[OG_METADATA] 유효하지 않은 URL', withoutQuery(url), QUIET_DELAY_MS);
      return null;
    }
    const startedAt = performance.now();
    try {
      // Looking up a name knows no limit of its own.
      const { html, finalUrl } = await withinTimeLimit(this.fetchWithRedirect(url), TIME_LIMIT_MS);
      return extractOgMetadata(html, finalUrl);
    } catch (error) {
      const details = { url: withoutQuery(url), error: String(error) };
      dedupeConsoleLogger.warn('[OG_METADATA] 메타데이터 가져오기 실패', details, QUIET_DELAY_MS);
      return null;
    } finally {
      const elapsed = `${(performance.now() - startedAt).toFixed(2)}ms`;
      dedupeConsoleLogger.log('[OG_METADATA] 메타데이터 가져오기 소요 시간', elapsed, QUIET_DELAY_MS);
    }
  }

  /** Fails for error pages, which have metadata as well. */
  async fetchWithRedirect(url: string): Promise<{ html: string; finalUrl: string }> {
    const response = await this.#fetch(url, {
      headers: { 'user-agent': USER_AGENT },
      signal: AbortSignal.timeout(TIME_LIMIT_MS),
    });
    // Browsers treat a missing content type as HTML.
    const contentType = response.headers.get('content-type') ?? 'text/html';
    if (!response.body || !/html/i.test(contentType)) {
      await response.body?.cancel();
      throw new Error(`No HTML but "${contentType}"`);
    }
    const bytes = Buffer.concat(await readBeginning(response.body, MAX_HTML_BYTES));
    return { html: await decodeHtml(bytes, contentType), finalUrl: response.url };
  }

  /** Host names without a dot belong to the local network. */
  isValidUrl(url: string): boolean {
    const address = URL.parse(url);
    return address !== null && /^https?:$/.test(address.protocol) && address.hostname.includes('.');
  }
}

/**
 * Many pages, especially Korean ones, use other encodings than UTF-8. They are declared in the header or in
 * the first lines.
 */
async function decodeHtml(bytes: Uint8Array, contentType: string): Promise<string> {
  // Node.js does not support all legacy encodings.
  const { TextDecoder } = await import('@exodus/bytes/encoding.js');
  const beginning = new TextDecoder('latin1').decode(bytes.subarray(0, 1024));
  const charset = charsetIn(contentType) ?? charsetIn(beginning);
  try {
    return new TextDecoder(charset).decode(bytes);
  } catch {
    return new TextDecoder().decode(bytes);
  }
}

function charsetIn(text: string): string | undefined {
  return /charset\s*=\s*["']?([\w-]+)/i.exec(text)?.[1];
}
