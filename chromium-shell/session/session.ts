import { EventEmitter } from 'node:events';
import type { ClearStorageDataOptions } from 'electron';
import { PageOrigins } from '../browser/page-origins.ts';
import { BrowserContext } from './browser-context.ts';
import { Cookies } from './cookies/cookies.ts';
import { fetchWithCookies } from './fetch-with-cookies.ts';
import { fileResponse } from './file-response.ts';
import { Permissions } from './permissions.ts';
import { Protocol } from './protocol.ts';
import { WebRequest } from './web-request.ts';

type StorageName = NonNullable<ClearStorageDataOptions['storages']>[number];

/** Chromium's names for them. */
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

/**
 * One session lives in the browser's own profile and outlives the process: the first persistent one that the
 * application names, or the default session where it names none. The others end with the browser.
 */
export class Session extends EventEmitter {
  static readonly #partitions = new Map<string, Session>();
  static #profileOwner: Session | undefined;

  static fromPartition(partition: string): Session {
    const session = Session.#partitions.get(partition) ?? new Session();
    Session.#partitions.set(partition, session);
    if (partition.startsWith('persist:')) Session.#profileOwner ??= session;
    return session;
  }

  static get defaultSession(): Session {
    return Session.fromPartition('');
  }

  readonly cookies = new Cookies(() => this.openContext());
  readonly webRequest = new WebRequest();
  readonly origins = new PageOrigins();
  readonly protocol = new Protocol((scheme) => this.origins.addScheme(scheme));
  readonly #permissions = new Permissions();
  #context: Promise<BrowserContext> | undefined;

  readonly fetch = async (input: string | URL | Request, init?: FetchInit): Promise<Response> => {
    const request = new Request(input, init);
    const ownAnswer = init?.bypassCustomProtocolHandlers ? undefined : this.protocol.respond(request);
    if (ownAnswer) return ownAnswer;
    const url = new URL(request.url);
    if (url.protocol === 'file:') return fileResponse(url);
    if (!/^https?:$/.test(url.protocol)) throw new Error('net::ERR_UNKNOWN_URL_SCHEME');
    return this.webRequest.watch(request, () => fetchWithCookies(request, () => this.openContext()));
  };

  async clearStorageData({ origin, storages = ALL_STORAGES }: ClearStorageDataOptions = {}): Promise<void> {
    const context = await this.openContext();
    if (!origin && storages.includes('cookies')) await context.clearCookies();
    const types = storages
      .filter((storage) => origin || storage !== 'cookies')
      .map((name) => STORAGE_TYPES[name]);
    if (types.length === 0) return;
    const servedOrigin = origin ? new URL(this.origins.toServed(origin)).origin : '*';
    await context.clearStorage(servedOrigin, types.join());
  }

  setPermissionRequestHandler(handler: Parameters<Permissions['setHandler']>[0]): void {
    this.#permissions.setHandler(handler);
  }

  /** Chromium checks what was decided about requests. */
  setPermissionCheckHandler(): void {}

  openContext(): Promise<BrowserContext> {
    if (this === Session.defaultSession) Session.#profileOwner ??= this;
    this.#context ??= this.#openContext();
    return this.#context;
  }

  async #openContext(): Promise<BrowserContext> {
    const context = await BrowserContext.open(Session.#profileOwner === this);
    const respond = async (request: Request) =>
      (await this.protocol.respond(request)) ?? new Response(null, { status: 404 });
    context.browser.pageServer.addSite(this.origins, respond);
    this.#permissions.applyTo(context);
    return context;
  }
}
