import { bindIpcHandlers, type IpcHandlerSet } from '#shared/ipc/contract.ts';
import { ipcContractRegistry } from '#shared/ipc/registry.ts';
import type { MainIpcHandlers } from '../../core/ipc/handler-registry.ts';
import type { OgMetadataFetcher } from './og-metadata-fetcher.ts';

export function createOgMetadataHandlers(fetcher: OgMetadataFetcher): IpcHandlerSet {
  const handlers: MainIpcHandlers<'ogMetadata'> = { fetchOgMetadata: (url) => fetcher.fetch(url) };
  return bindIpcHandlers(ipcContractRegistry.ogMetadata, handlers);
}
