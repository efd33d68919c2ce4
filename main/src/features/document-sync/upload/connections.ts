import http from 'node:http';
import https from 'node:https';
import { networkCodeOf } from './storage-errors.ts';

/** Idle connections close soon, since the storage closes them without a word. */
const POOL = { keepAlive: true, maxFreeSockets: 32, timeout: 5000 };
/** How long a proxy that could not be reached is tried last. */
const FAILED_PROXY_MS = 5 * 60_000;
const NOT_CONNECTED = [
  ...['ECONNREFUSED', 'ENOTFOUND', 'EAI_AGAIN', 'EHOSTUNREACH', 'ENETUNREACH', 'ETIMEDOUT'],
  'ERR_PROXY_TUNNEL',
];

export type Agent = http.Agent | https.Agent;

/** Gives the proxies for an address in the order in which to try them, as in "PROXY a:8080; DIRECT". */
export type ResolveProxy = (url: string) => Promise<string>;

/**
 * Connections for uploads, which go through Node.js instead of the browser but follow the same proxy
 * settings.
 */
export class UploadConnections {
  readonly #resolveProxy: ResolveProxy;
  /** By the address of the proxy; that of direct connections is empty. */
  readonly #agents = new Map<string, { http: http.Agent; https: https.Agent }>();
  readonly #failedAt = new Map<string, number>();

  constructor(resolveProxy: ResolveProxy) {
    this.#resolveProxy = resolveProxy;
  }

  /** Sends a request. If a proxy can't be reached, it is repeated by the next way. */
  async send<Answer>(url: string, attempt: (agent: Agent) => Promise<Answer>): Promise<Answer> {
    const proxies = this.#inOrder(toProxies(await this.#resolveProxy(url).catch(() => '')));
    const scheme = url.startsWith('https:') ? 'https' : 'http';
    for (const [index, proxy] of proxies.entries()) {
      try {
        return await attempt(this.#agentsFor(proxy)[scheme]);
      } catch (error) {
        const isLast = index === proxies.length - 1;
        if (isLast || !NOT_CONNECTED.includes(networkCodeOf(error) ?? '')) throw error;
        this.#failedAt.set(proxy, performance.now());
      }
    }
    throw new Error('There is always a way');
  }

  #inOrder(proxies: readonly string[]): readonly string[] {
    const hasFailed = (proxy: string) =>
      performance.now() - (this.#failedAt.get(proxy) ?? -Infinity) < FAILED_PROXY_MS;
    return proxies.toSorted((a, b) => Number(hasFailed(a)) - Number(hasFailed(b)));
  }

  #agentsFor(proxy: string) {
    const known = this.#agents.get(proxy);
    if (known) return known;
    const options = { ...POOL, ...(proxy && { proxyEnv: { HTTP_PROXY: proxy, HTTPS_PROXY: proxy } }) };
    const agents = { http: new http.Agent(options), https: new https.Agent(options) };
    this.#agents.set(proxy, agents);
    return agents;
  }
}

/** Proxies of other kinds are left out, since only the browser can speak to them. */
function toProxies(ways: string): string[] {
  const proxies = ways.split(';').flatMap((way) => {
    const [kind = '', host] = way.trim().split(/\s+/);
    if (kind === 'DIRECT') return [''];
    return host && (kind === 'PROXY' || kind === 'HTTPS')
      ? [`http${kind === 'HTTPS' ? 's' : ''}://${host}`]
      : [];
  });
  return proxies.length > 0 ? proxies : [''];
}
