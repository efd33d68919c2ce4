import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { allowKeyQuestions } from './key-questions.ts';
import { type PageOrigins, PORT_PATTERN } from './page-origins.ts';

export type RequestHandler = (request: Request) => Response | Promise<Response>;

interface Site {
  origins: PageOrigins;
  respond: RequestHandler;
}

/** An HTTP server through which Chromium loads the application's custom schemes. */
export class PageServer {
  readonly #sites = new Map<string, Site>();
  readonly #server: Server;

  static async start(): Promise<PageServer> {
    const pageServer = new PageServer();
    pageServer.#server.listen(0, '127.0.0.1');
    await once(pageServer.#server, 'listening');
    return pageServer;
  }

  private constructor() {
    this.#server = createServer((request, response) => {
      this.#answer(request, response).catch((error) => {
        console.error(`No answer to ${request.method} of a page:`, error);
        response.destroy();
      });
    });
  }

  /** The switch that redirects the ports of the application's origins to this server. */
  get chromiumSwitch(): string {
    const { port } = this.#server.address() as AddressInfo;
    return `--host-resolver-rules=MAP localhost:${PORT_PATTERN} 127.0.0.1:${port}`;
  }

  addSite(origins: PageOrigins, respond: RequestHandler): void {
    this.#sites.set(origins.key, { origins, respond });
  }

  close(): void {
    this.#server.close();
    this.#server.closeAllConnections();
  }

  async #answer(incoming: IncomingMessage, outgoing: ServerResponse): Promise<void> {
    const site = this.#sites.get(incoming.url?.split('/')[1] ?? '');
    const servedUrl = `http://${incoming.headers.host}${incoming.url}`;
    const url = site?.origins.toOriginal(servedUrl);
    if (!site || url === undefined || url === servedUrl) {
      outgoing.writeHead(403).end();
      return;
    }
    const gone = new AbortController();
    outgoing.once('close', () => gone.abort());
    // When the page cancels, the body is cancelled and not the signal of the request.
    const response = await site.respond(toRequest(url, incoming, site.origins));
    await send(response, outgoing, site.origins, gone.signal);
  }
}

function toRequest(url: string, incoming: IncomingMessage, origins: PageOrigins): Request {
  const headers = new Headers();
  for (const [name, values = []] of Object.entries(incoming.headersDistinct)) {
    for (const value of values) headers.append(name, value);
  }
  headers.delete('host');
  const { referer, origin } = incoming.headers;
  if (referer) headers.set('referer', origins.toOriginal(referer));
  if (origin) headers.set('origin', origins.toOriginal(origin).replace(/\/$/, ''));
  const hasBody = incoming.method !== 'GET' && incoming.method !== 'HEAD';
  const body = hasBody ? (Readable.toWeb(incoming) as ReadableStream) : undefined;
  return new Request(url, { method: incoming.method, headers, body, duplex: 'half' } as RequestInit);
}

async function send(
  response: Response,
  outgoing: ServerResponse,
  origins: PageOrigins,
  signal: AbortSignal,
): Promise<void> {
  const headers = [...response.headers].map(([name, value]) => {
    const served = origins.headerToServed(value);
    return [name, name === 'content-security-policy' ? allowKeyQuestions(served) : served];
  });
  outgoing.writeHead(response.status, response.statusText, headers.flat());
  if (!response.body) {
    outgoing.end();
    return;
  }
  await pipeline(Readable.fromWeb(response.body as never), outgoing, { signal }).catch((error) => {
    if (!signal.aborted) throw error;
  });
}
