import { useEffect, useState } from 'react';
import { createRenderingReader, type Rendering } from '../rendering/rendering-reader.ts';

/** An address under which the page may show the picture of a rendering. */
export function usePicture({ renderUrl, renewRenderUrl }: Rendering) {
  const [source, setSource] = useState<string>();
  const [error, setError] = useState<Error>();

  useEffect(() => {
    const gone = new AbortController();
    let objectUrl: string | undefined;
    setError(undefined);
    if (/^(?:blob|data):/.test(renderUrl)) {
      setSource(renderUrl);
      return;
    }
    createRenderingReader({ renderUrl, renewRenderUrl })({ signal: gone.signal })
      .then((answer) => answer.blob())
      .then((picture) => {
        if (gone.signal.aborted) return;
        objectUrl = URL.createObjectURL(picture);
        setSource(objectUrl);
      })
      .catch((reason) => {
        if (!gone.signal.aborted) setError(reason instanceof Error ? reason : new Error(String(reason)));
      });
    return () => {
      gone.abort();
      setSource(undefined);
      if (objectUrl) URL.revokeObjectURL(objectUrl);
    };
  }, [renderUrl, renewRenderUrl]);

  return { source, error, fail: setError };
}
