import { useInfiniteQuery, useQuery } from '@tanstack/react-query';
import type { CanvasVersion, CanvasVersionContent } from '#shared/service-api/canvases.ts';
import { type CanvasAddress, canvasApi } from '../service/canvas-api.ts';

/** The versions loaded so far, the oldest first. They are loaded again when `state` changes. */
export function useCanvasVersions(canvas: CanvasAddress, isEnabled: boolean, state: unknown) {
  const query = useInfiniteQuery({
    queryKey: ['canvas-versions', canvas.conversationId, canvas.canvasId, state],
    queryFn: ({ pageParam }) => canvasApi.listVersions(canvas, pageParam),
    initialPageParam: undefined as number | undefined,
    getNextPageParam: (page) => page.next_before ?? undefined,
    enabled: isEnabled,
    placeholderData: (before) => before,
    refetchOnWindowFocus: 'always',
  });
  const records = query.data?.pages.flatMap(({ versions }) => versions) ?? [];
  const versions = [...new Map(records.map((record) => [record.version, record])).values()];
  return {
    ...query,
    versions: versions.sort((a, b) => a.version - b.version),
    currentVersion: query.data?.pages[0]?.current_version ?? null,
  };
}

export interface VersionPreview {
  preview: CanvasVersionContent;
  /** The version before it, for comparison; null if there is none. */
  previousBase: CanvasVersionContent | null;
}

export function useVersionPreview(
  canvas: CanvasAddress,
  version: number | null,
  versions: readonly CanvasVersion[],
) {
  return useQuery({
    queryKey: ['canvas-version', canvas.conversationId, canvas.canvasId, version],
    queryFn: () => loadPreview(canvas, version as number, versions),
    enabled: version !== null,
    // Versions never change.
    staleTime: Number.POSITIVE_INFINITY,
  });
}

async function loadPreview(
  canvas: CanvasAddress,
  version: number,
  versions: readonly CanvasVersion[],
): Promise<VersionPreview> {
  const preview = await canvasApi.getVersion(canvas, version);
  const previous =
    // Null means that there is none. If the service omits the field, the previous version is looked up in the list.
    preview.previous_version === undefined
      ? (previousListedVersion(version, versions) ?? (await findPreviousVersion(canvas, version)))
      : preview.previous_version;
  return { preview, previousBase: previous === null ? null : await canvasApi.getVersion(canvas, previous) };
}

async function findPreviousVersion(canvas: CanvasAddress, version: number): Promise<number | null> {
  if (version <= 1) return null;
  return previousListedVersion(version, (await canvasApi.listVersions(canvas, version)).versions);
}

export function previousListedVersion(version: number, versions: readonly CanvasVersion[]): number | null {
  const earlier = versions.map((record) => record.version).filter((number) => number < version);
  return earlier.length > 0 ? Math.max(...earlier) : null;
}
