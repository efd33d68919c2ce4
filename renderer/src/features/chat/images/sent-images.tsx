import { useEffect, useState } from 'react';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { ImageStrip } from './image-strip.tsx';

/** The pictures that a question was sent with, by the service's ids. */
export function SentImages({ ids }: { ids: readonly string[] }) {
  const urls = useImageUrls(ids.join());
  return (
    <ImageStrip
      images={ids.map((id) => ({
        id,
        url: urls.get(id) ?? undefined,
        status: urls.get(id) === null ? 'error' : 'success',
      }))}
    />
  );
}

/** By id; null for one that can't be had. The list is a text, so that it is the same as long as its ids are. */
function useImageUrls(ids: string): ReadonlyMap<string, string | null> {
  const [urls, setUrls] = useState<ReadonlyMap<string, string | null>>(new Map());
  useEffect(() => {
    const gone = new AbortController();
    const made: string[] = [];
    const load = async (id: string): Promise<string> => {
      const image = await rendererApiClient.getBlob(`/core/images/${id}`, { signal: gone.signal });
      gone.signal.throwIfAborted();
      const url = URL.createObjectURL(image);
      made.push(url);
      return url;
    };
    for (const id of ids.split(',')) {
      load(id)
        .catch(() => null)
        .then((url) => gone.signal.aborted || setUrls((known) => new Map(known).set(id, url)));
    }
    return () => {
      gone.abort();
      for (const url of made) URL.revokeObjectURL(url);
    };
  }, [ids]);
  return urls;
}
