import { once } from 'node:events';
import http from 'node:http';
import https from 'node:https';
import { connect } from 'node:net';
import type { Duplex } from 'node:stream';
import { networkCodeOf } from './network-code.ts';

/** Idle connections close soon, since servers close them without a word. */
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

/** Connections that go through Node.js instead of the browser, but follow the same proxy settings. */
export class ProxiedConnections {
  readonly #resolveProxy: ResolveProxy;
  readonly #directly: http.AgentOptions;
  /** By the address of the proxy; that of direct connections is empty. */
  readonly #agents = new Map<string, { http: http.Agent; https: https.Agent }>();
  readonly #failedAt = new Map<string, number>();

  /** `directly` holds for connections without a proxy. */
  constructor(resolveProxy: ResolveProxy = async () => 'DIRECT', directly: http.AgentOptions = {}) {
    this.#resolveProxy = resolveProxy;
    this.#directly = directly;
  }

  /** Sends a request. If a proxy can't be reached, it is repeated by the next way. */
  send<Answer>(url: string, attempt: (agent: Agent) => Promise<Answer>): Promise<Answer> {
    return this.#tryEachWay(url, (proxy) => attempt(this.#agentFor(url, proxy)));
  }

  /** For a request that can't be repeated. */
  async firstAgentFor(url: string): Promise<Agent> {
    const [proxy = ''] = await this.#waysTo(url);
    return this.#agentFor(url, proxy);
  }

  /** A connection for whatever the two ends say to each other. */
  tunnel(host: string, port: number): Promise<Duplex> {
    const target = `${host.includes(':') ? `[${host}]` : host}:${port}`;
    return this.#tryEachWay(`https://${target}/`, (proxy) =>
      proxy ? tunnelThrough(proxy, target) : connectTo(host, port),
    );
  }

  async #waysTo(url: string): Promise<readonly string[]> {
    return this.#inOrder(toProxies(await this.#resolveProxy(url).catch(() => '')));
  }

  async #tryEachWay<Answer>(url: string, attempt: (proxy: string) => Promise<Answer>): Promise<Answer> {
    const proxies = await this.#waysTo(url);
    for (const [index, proxy] of proxies.entries()) {
      try {
        return await attempt(proxy);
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

  #agentFor(url: string, proxy: string): Agent {
    const scheme = url.startsWith('https:') ? 'https' : 'http';
    const known = this.#agents.get(proxy);
    if (known) return known[scheme];
    const way = proxy ? { proxyEnv: { HTTP_PROXY: proxy, HTTPS_PROXY: proxy } } : this.#directly;
    const options = { ...POOL, ...way };
    const agents = { http: new http.Agent(options), https: new https.Agent(options) };
    this.#agents.set(proxy, agents);
    return agents[scheme];
  }
}

async function connectTo(host: string, port: number): Promise<Duplex> {
  const socket = connect({ host, port, allowHalfOpen: true });
  await once(socket, 'connect');
  return socket;
}

async function tunnelThrough(proxy: string, target: string): Promise<Duplex> {
  const { request } = proxy.startsWith('https:') ? https : http;
  const asked = request(proxy, { method: 'CONNECT', path: target, headers: { host: target }, agent: false });
  const [{ statusCode }, socket, head] = await once(asked.end(), 'connect');
  if (statusCode !== 200) {
    socket.destroy();
    throw Object.assign(new Error(`The proxy answered ${statusCode}`), { code: 'ERR_PROXY_TUNNEL' });
  }
  if (head.length > 0) socket.unshift(head);
  return socket;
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
