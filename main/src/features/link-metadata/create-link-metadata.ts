import { ogMetadata } from '#shared/ipc/namespaces/link-metadata.ts';
import type { Feature } from '../../core/feature.ts';
import { bindIpcHandlers } from '../../core/ipc/bind-handlers.ts';
import type { ResolveProxy } from '../../core/net/proxied-connections.ts';
import { OgMetadataFetcher } from './og-metadata-fetcher.ts';
import { createOutsideFetch } from './outside-fetch.ts';

/** Creates previews of links. */
export function createLinkMetadata({ resolveProxy }: { resolveProxy: ResolveProxy }) {
  const fetcher = new OgMetadataFetcher(createOutsideFetch(resolveProxy));
  const handlers = bindIpcHandlers(ogMetadata, { fetchOgMetadata: (_event, url) => fetcher.fetch(url) });
  return { services: {}, handlers: [handlers] } satisfies Feature;
}
