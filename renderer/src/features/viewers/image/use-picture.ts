import { useEffect, useState } from 'react';
import { createRenderingReader, type Rendering } from '../rendering/rendering-reader.ts';

const MOST_KEPT = 5;

/** By the document's address without its signature, which changes each time; the latest last. */
const objectUrls = new Map<string, string>();

/** An address under which the page may show the picture of a rendering. */
export function usePicture({ renderUrl, renewRenderUrl }: Rendering) {
  const [source, setSource] = useState<string>();
  const [error, setError] = useState<Error>();

  const key = renderUrl.split('?')[0] ?? '';

  useEffect(() => {
    const gone = new AbortController();
    setError(undefined);
    const load = async () => {
      if (/^(?:blob|data):/.test(renderUrl)) return renderUrl;
      const known = objectUrls.get(key);
      if (known) return keep(key, known);
      const answer = await createRenderingReader({ renderUrl, renewRenderUrl })({ signal: gone.signal });
      const picture = await answer.blob();
      gone.signal.throwIfAborted();
      return keep(key, URL.createObjectURL(picture));
    };
    load().then(
      (url) => !gone.signal.aborted && setSource(url),
      (reason) => {
        if (!gone.signal.aborted) setError(reason instanceof Error ? reason : new Error(String(reason)));
      },
    );
    return () => {
      gone.abort();
      setSource(undefined);
    };
  }, [key, renderUrl, renewRenderUrl]);

  /** What was read is no picture. */
  const fail = (reason: Error) => {
    release(key);
    setError(reason);
  };
  return { source, error, fail };
}

/** Reuses object URLs, since the browser decodes and keeps a picture for each of them. */
function keep(key: string, objectUrl: string): string {
  objectUrls.delete(key);
  objectUrls.set(key, objectUrl);
  const [oldest] = objectUrls.keys();
  if (objectUrls.size > MOST_KEPT && oldest !== undefined) release(oldest);
  return objectUrl;
}

function release(key: string): void {
  const objectUrl = objectUrls.get(key);
  if (objectUrl) URL.revokeObjectURL(objectUrl);
  objectUrls.delete(key);
}
