import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import type { DownloadEnd } from '#shared/ipc/namespaces/app.ts';
import type {
  Canvas,
  CanvasState,
  CanvasVersionContent,
  CanvasVersionListing,
  ExportCanvasQuery,
  KeepVersionAnswer,
  SaveCanvasAnswer,
  SaveId,
} from '#shared/service-api/canvases.ts';

export interface CanvasAddress {
  conversationId: string;
  canvasId: number;
}

const SAVE_WITHIN_MS = 30_000;
/** Saves get more time the larger they are, since pictures take long on a slow network. */
const SLOWEST_BYTES_A_MS = 50;

const pathOf = ({ conversationId, canvasId }: CanvasAddress) =>
  `/core/conversations/${conversationId}/canvases/${canvasId}`;

/**
 * Calls of the service for canvases. Those that write are never repeated by themselves, since the service may have done
 * the work even if its answer was lost.
 */
export const canvasApi = {
  load: (canvas: CanvasAddress) => rendererApiClient.get<Canvas>(pathOf(canvas)),

  save: (canvas: CanvasAddress, content: string, base_revision: number, save_id: SaveId) =>
    rendererApiClient.put<SaveCanvasAnswer>(
      pathOf(canvas),
      { content, base_revision, save_id },
      { sendOnce: true, timeLimitMs: SAVE_WITHIN_MS + content.length / SLOWEST_BYTES_A_MS },
    ),

  keepVersion: (canvas: CanvasAddress, base_revision: number) =>
    rendererApiClient.post<KeepVersionAnswer>(
      `${pathOf(canvas)}/versions`,
      { base_revision },
      { sendOnce: true },
    ),

  restore: (canvas: CanvasAddress, version: number, expected_version: number) =>
    rendererApiClient.post<CanvasState>(
      `${pathOf(canvas)}/versions/${version}/restore`,
      { expected_version },
      { sendOnce: true },
    ),

  /** Newest first. `before` continues where the last page ended. */
  listVersions: (canvas: CanvasAddress, before?: number) =>
    rendererApiClient.get<CanvasVersionListing>(`${pathOf(canvas)}/versions`, {
      searchParams: before === undefined ? undefined : { before },
    }),

  getVersion: (canvas: CanvasAddress, version: number) =>
    rendererApiClient.get<CanvasVersionContent>(`${pathOf(canvas)}/versions/${version}`),
};

/**
 * Downloads the canvas as a file. Resolves when the download has ended, which may wait for the user to choose a folder.
 */
export async function exportCanvas(
  canvas: CanvasAddress,
  format: ExportCanvasQuery['format'],
  title: string,
  version: number | null,
  /** Called when the service has created the file and its download begins. */
  onMade: () => void,
): Promise<DownloadEnd> {
  const query = new URLSearchParams({ format, title, ...(version !== null && { version: `${version}` }) });
  const { href } = new URL(`${buildSettings.apiBaseUrl}${pathOf(canvas)}/export?${query}`);
  const { promise, resolve } = Promise.withResolvers<DownloadEnd>();
  const { app } = window.torvan;
  using listeners = new DisposableStack();
  listeners.defer(app.setListener('downloadBegun', (url) => url === href && onMade()));
  listeners.defer(app.setListener('downloadEnded', (url, end) => url === href && resolve(end)));
  return (await app.downloadUrl(href)).ok ? await promise : 'interrupted';
}

export type CanvasApi = typeof canvasApi;
