import { lookup } from 'node:dns/promises';
import { EventEmitter } from 'node:events';
import { rm } from 'node:fs/promises';
import path from 'node:path';
import type { ClearStorageDataOptions, ResolvedHost } from 'electron';
import { PageOrigins } from '../browser/page-origins.ts';
import { getUserAgent } from '../browser/user-agent.ts';
import { getShellFolder } from '../environment/folders.ts';
import { requireReady, SESSION_COMPLAINT } from '../environment/readiness.ts';
import { BrowserContext } from './browser-context.ts';
import { Cookies } from './cookies/cookies.ts';
import { fetchWithCookies, rethrowNetworkError } from './fetch-with-cookies.ts';
import { fileResponse } from './file-response.ts';
import { Permissions } from './permissions.ts';
import { Protocol } from './protocol.ts';
import { resolveProxy } from './resolve-proxy.ts';
import { noteSession, pageKeyOf, profileOf } from './session-profile.ts';
import { WebRequest } from './web-request.ts';
import { judgeWorkerRequests } from './worker-requests.ts';

type StorageName = NonNullable<ClearStorageDataOptions['storages']>[number];

/** Chromium's names of the storage types. */
const STORAGE_TYPES: Record<StorageName, string> = {
  cookies: 'cookies',
  filesystem: 'file_systems',
  indexdb: 'indexeddb',
  localstorage: 'local_storage',
  shadercache: 'shader_cache',
  serviceworkers: 'service_workers',
  cachestorage: 'cache_storage',
};
const ALL_STORAGES = Object.keys(STORAGE_TYPES) as StorageName[];

type FetchInit = RequestInit & { bypassCustomProtocolHandlers?: boolean };

export class Session extends EventEmitter {
  static readonly #partitions = new Map<string, Session>();

  static fromPartition(partition: string): Session {
    requireReady(SESSION_COMPLAINT);
    return Session.#inPartition(partition);
  }

  static get defaultSession(): Session {
    return Session.fromPartition('');
  }

  /** Serves the default session. Schemes for all sessions are registered here as well. */
  static get protocol(): Protocol {
    return Session.#inPartition('').protocol;
  }

  static #inPartition(partition: string): Session {
    const session = Session.#partitions.get(partition) ?? new Session(partition);
    Session.#partitions.set(partition, session);
    return session;
  }

  readonly #partition: string;
  readonly cookies = new Cookies(() => this.openContext());
  readonly webRequest = new WebRequest();
  readonly origins = new PageOrigins(() => pageKeyOf(this.#partition));
  readonly protocol = new Protocol((scheme) => this.origins.addScheme(scheme));
  readonly permissions = new Permissions();
  ownUserAgent: string | undefined;
  #context: Promise<BrowserContext> | undefined;
  #isHeadless = false;

  readonly fetch = async (input: string | URL | Request, init?: FetchInit): Promise<Response> => {
    const request = new Request(input, init);
    const ownAnswer = init?.bypassCustomProtocolHandlers ? undefined : this.protocol.respond(request);
    if (ownAnswer) return ownAnswer;
    const url = new URL(request.url);
    if (url.protocol === 'file:') return fileResponse(url);
    if (!/^https?:$/.test(url.protocol)) throw new Error('net::ERR_UNKNOWN_URL_SCHEME');
    return this.webRequest.watch(request, () =>
      fetchWithCookies(request, {
        openContext: () => this.openContext(),
        judgeRedirect: (url) => this.webRequest.judgeOwn({ url, method: request.method }),
      }),
    );
  };

  constructor(partition: string) {
    super();
    this.#partition = partition;
    noteSession(partition);
  }

  async clearStorageData({ origin, storages = ALL_STORAGES }: ClearStorageDataOptions = {}): Promise<void> {
    const { folder } = profileOf(this.#partition) ?? {};
    if (!this.#context && folder && !origin && storages === ALL_STORAGES) {
      // Works without starting a browser.
      await rm(path.join(getShellFolder(), folder), { recursive: true, force: true });
      return;
    }
    const context = await this.openContext();
    if (!origin && storages.includes('cookies')) await context.clearCookies();
    const types = storages
      .filter((storage) => origin || storage !== 'cookies')
      .map((name) => STORAGE_TYPES[name]);
    if (types.length === 0) return;
    const servedOrigin = origin ? new URL(this.origins.toServed(origin)).origin : '*';
    await context.clearStorage(servedOrigin, types.join());
  }

  /** Nothing to do: Chromium writes its data when it exits, before this process does. */
  flushStorageData(): void {}

  /** Nothing to do: pages close their connections themselves, and requests of the application are short. */
  async closeAllConnections(): Promise<void> {}

  async clearCache(): Promise<void> {
    const profile = profileOf(this.#partition);
    const isMain = profile !== undefined && profile.folder === undefined;
    if (this.#context || isMain) {
      await (await this.openContext()).clearCache();
      return;
    }
    // A browser started for this would not be headless, in case the session is one of web views.
    const cache = profile?.folder && path.join(getShellFolder(), profile.folder, 'Default/Cache');
    if (cache) await rm(cache, { recursive: true, force: true });
  }

  async resolveProxy(url: string): Promise<string> {
    return resolveProxy(url);
  }

  async resolveHost(host: string): Promise<ResolvedHost> {
    const addresses = await lookup(host, { all: true }).catch(rethrowNetworkError);
    const endpoints = addresses.map(({ address, family }) => {
      return { address, family: family === 6 ? ('ipv6' as const) : ('ipv4' as const) };
    });
    return { endpoints };
  }

  getUserAgent(): string {
    return this.ownUserAgent ?? getUserAgent();
  }

  /** Applies to pages that are created later. */
  setUserAgent(userAgent: string): void {
    this.ownUserAgent = userAgent;
  }

  setPermissionRequestHandler(...[handler]: Parameters<Permissions['setRequestHandler']>): void {
    this.permissions.setRequestHandler(handler);
  }

  setPermissionCheckHandler(...[handler]: Parameters<Permissions['setCheckHandler']>): void {
    this.permissions.setCheckHandler(handler);
  }

  /**
   * Lets the pages of this session run in a headless browser, because clicks would bring their windows to the
   * front. Without effect once the session is in use.
   */
  keepHeadless(): void {
    this.#isHeadless = true;
  }

  openContext(): Promise<BrowserContext> {
    this.#context ??= this.#openContext();
    return this.#context;
  }

  async #openContext(): Promise<BrowserContext> {
    const context = await BrowserContext.open(profileOf(this.#partition), this.#isHeadless);
    const respond = async (request: Request) =>
      (await this.protocol.respond(request)) ?? new Response(null, { status: 404 });
    context.browser.pageServer.addSite(this.origins, respond);
    this.permissions.applyTo(context);
    context.onWorker((worker, url) => judgeWorkerRequests(this, worker, url));
    return context;
  }
}
