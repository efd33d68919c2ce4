import { createServer, type IncomingMessage, request, type Server, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { pipeline } from 'node:stream';
import { listenLocally } from '../../../core/net/listen-locally.ts';
import type { ProxiedConnections } from '../../../core/net/proxied-connections.ts';
import { matchesHost, normalizeHost } from './hosts.ts';

export interface EgressProxyOptions {
  /** Opens connections to other hosts, through a company's proxy if there is one. */
  connections: ProxiedConnections;
  allowedHosts: readonly string[];
  allowedPorts?: readonly number[];
  onBlocked?(host: string, port: number): void;
}

export type EgressProxy = ReturnType<typeof createEgressProxy>;

/** A proxy on this machine that connects only to allowed hosts. */
export function createEgressProxy(options: EgressProxyOptions) {
  const { connections, allowedHosts, allowedPorts = [443, 80], onBlocked } = options;
  const hosts = allowedHosts.map((host) => host.toLowerCase());
  let listening: Promise<{ server: Server; url: string }> | undefined;
  /** Closed one by one, because `closeAllConnections()` leaves tunnels open. */
  const clients = new Set<Socket>();

  const isAllowed = (host: string, port: number) => {
    const name = normalizeHost(host);
    if (allowedPorts.includes(port) && hosts.some((entry) => matchesHost(entry, name))) return true;
    onBlocked?.(name, port);
    return false;
  };

  const gate = { isAllowed, connections };
  const listen = async () => {
    const server = createServer((incoming, response) => void forward(incoming, response, gate));
    // Uploads have no time limit.
    server.requestTimeout = 0;
    server.on('connect', (incoming, client: Socket, head) => void tunnel(incoming, client, head, gate));
    server.on('connection', (client) => {
      clients.add(client);
      client.once('close', () => clients.delete(client));
    });
    return { server, url: `http://127.0.0.1:${await listenLocally(server)}` };
  };

  return {
    /** Also allows these hosts, but not those below them, for new connections. */
    allow(more: readonly string[]): void {
      const names = more.map((host) => host.toLowerCase().replace(/^\.+/, ''));
      hosts.push(...names.filter((name) => name && !hosts.includes(name)));
    },

    async url(): Promise<string> {
      listening ??= listen();
      return (await listening).url;
    },

    async stop(): Promise<void> {
      const started = await listening?.catch(() => undefined);
      listening = undefined;
      if (!started) return;
      const closed = new Promise((resolve) => started.server.close(resolve));
      for (const client of clients) client.destroy();
      await closed;
    },
  };
}

interface Gate {
  isAllowed(host: string, port: number): boolean;
  connections: ProxiedConnections;
}

const refusalOf = (host: string) => `Torvan Code: ${host} 은(는) 허용된 주소가 아니라 접속을 막았습니다.\n`;

/** Handles a request with a full address, as programs send it for `http:`. */
async function forward(
  incoming: IncomingMessage,
  response: ServerResponse,
  { isAllowed, connections }: Gate,
): Promise<void> {
  const url = URL.parse(incoming.url ?? '');
  if (!url) {
    response.writeHead(400).end();
    return;
  }
  if (url.protocol !== 'http:' || !isAllowed(withoutBrackets(url.hostname), Number(url.port || 80))) {
    response.writeHead(403, { 'Content-Type': 'text/plain; charset=utf-8' }).end(refusalOf(url.hostname));
    return;
  }
  const { 'proxy-connection': _connection, 'proxy-authorization': _login, ...headers } = incoming.headers;
  const agent = await connections.firstAgentFor(url.href);
  const outgoing = request({
    agent,
    host: withoutBrackets(url.hostname),
    port: url.port || 80,
    method: incoming.method,
    path: `${url.pathname}${url.search}`,
    // The client's own `Host` header could name another site on the same server, which is not allowed.
    headers: { ...headers, host: url.host },
  });
  outgoing.on('response', (answer) => {
    response.writeHead(answer.statusCode ?? 502, answer.headers);
    // Also breaks the client's connection if the answer breaks off, so that the client doesn't take it for complete.
    pipeline(answer, response, () => {});
  });
  pipeline(incoming, outgoing, () => {});
  outgoing.on('error', () => {
    if (response.headersSent) response.destroy();
    else response.writeHead(502).end();
  });
  response.on('close', () => outgoing.destroy());
}

async function tunnel(
  incoming: IncomingMessage,
  client: Socket,
  head: Buffer,
  { isAllowed, connections }: Gate,
): Promise<void> {
  client.on('error', () => {});
  const [, host = incoming.url ?? '', port = '443'] =
    /^(\[.+\]|[^:]*)(?::(\d+))?$/.exec(incoming.url ?? '') ?? [];
  if (!isAllowed(withoutBrackets(host), Number(port))) {
    const text = refusalOf(withoutBrackets(host));
    const headers = [
      'HTTP/1.1 403 Forbidden',
      'Content-Type: text/plain; charset=utf-8',
      `Content-Length: ${Buffer.byteLength(text)}`,
      'Connection: close',
    ];
    client.end(`${headers.join('\r\n')}\r\n\r\n${text}`);
    return;
  }
  const upstream = await connections.tunnel(withoutBrackets(host), Number(port)).catch(() => undefined);
  if (!upstream) {
    client.end('HTTP/1.1 502 Bad Gateway\r\nConnection: close\r\n\r\n');
    return;
  }
  // Only closes the connection: the client would take an error message for data from the host.
  upstream.on('error', () => client.destroy());
  client.on('close', () => upstream.destroy());
  if (client.destroyed) {
    upstream.destroy();
    return;
  }
  client.write('HTTP/1.1 200 Connection Established\r\n\r\n');
  upstream.write(head);
  upstream.pipe(client).pipe(upstream);
}

/** Removes the brackets around an IPv6 address. */
function withoutBrackets(host: string): string {
  return host.replace(/^\[(.*)\]$/, '$1');
}
