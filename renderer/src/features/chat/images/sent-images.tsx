import { type UseQueryResult, useQueries } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { hasFailed } from '#renderer/shared/account/query-client.tsx';
import { ImageStrip } from './image-strip.tsx';

/** Undefined while the picture is loading, null if it can't be loaded. */
type ReadImage = Blob | null | undefined;

/** The pictures that were sent with a question, given by the service's ids. */
export function SentImages({ ids }: { ids: readonly string[] }) {
  const images = useQueries({
    queries: ids.map((id) => ({
      queryKey: ['image', id],
      queryFn: ({ signal }: { signal: AbortSignal }) =>
        rendererApiClient.getBlob(`/core/images/${id}`, { signal }),
      staleTime: Number.POSITIVE_INFINITY,
    })),
    combine: readImages,
  });
  const urls = useObjectUrls(images);
  return (
    <ImageStrip
      images={ids.map((id, index) => ({
        id,
        url: urls[index],
        status: images[index] === null ? 'error' : 'success',
      }))}
    />
  );
}

function readImages(queries: UseQueryResult<Blob>[]): readonly ReadImage[] {
  return queries.map((query) => query.data ?? (hasFailed(query) ? null : undefined));
}

function useObjectUrls(images: readonly ReadImage[]): readonly (string | undefined)[] {
  const [urls, setUrls] = useState<readonly (string | undefined)[]>([]);
  useEffect(() => {
    const made = images.map((image) => (image ? URL.createObjectURL(image) : undefined));
    setUrls(made);
    return () => {
      for (const url of made) if (url) URL.revokeObjectURL(url);
    };
  }, [images]);
  return urls;
}
