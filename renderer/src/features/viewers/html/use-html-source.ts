/*
 * Supplies a page's source from the local file or, if that fails, from the rendering's address.
 * The remote reading starts only after the local one has failed, and its result has the same
 * shape, so callers can't tell the two apart.
 */
import { useEffect, useState } from 'react';
import { decodeText } from '#shared/service-api/decode-text.ts';
import { createRenderingReader, type Rendering } from '../rendering/rendering-reader.ts';
import { type TextFile, useTextFile } from '../text/use-text-file.ts';

/** The local file is faster. If it can't be read, the service's copy is used. */
export function useHtmlSource(filePath: string, { renderUrl, renewRenderUrl }: Rendering): TextFile {
  const local = useTextFile(filePath);
  const [remote, setRemote] = useState<TextFile>();
  // Without an address there is nothing to fall back on, and the local error is passed on as it
  // is.
  const needsRemote = local.hasError && renderUrl !== '';

  useEffect(() => {
    if (!needsRemote) return;
    const gone = new AbortController();
    createRenderingReader({ renderUrl, renewRenderUrl })({ signal: gone.signal })
      .then(async (answer) => decodeText(new Uint8Array(await answer.arrayBuffer())))
      .then(
        (content) => setRemote({ content, hasError: false }),
        () => !gone.signal.aborted && setRemote({ content: null, hasError: true }),
      );
    // Clearing the result keeps one page's text from showing under the next address. The abort
    // also silences the failure that it causes itself.
    return () => {
      gone.abort();
      setRemote(undefined);
    };
  }, [needsRemote, renderUrl, renewRenderUrl]);

  // Until the copy has arrived this reports loading, not the local failure.
  return needsRemote ? (remote ?? { content: null, hasError: false }) : local;
}
