import { useEffect, useState } from 'react';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import type { ArtifactPreview } from '#shared/service-api/artifacts.ts';

export type PreviewFile =
  | { status: 'loading' | 'failed' }
  | { status: 'ready'; kind: 'html'; html: string }
  | { status: 'ready'; kind: 'excel' | 'image' | 'pdf'; objectUrl: string };

/** Where the service has the file that a preview shows; texts and tables come otherwise. */
export function previewFilePath(preview: ArtifactPreview | undefined): string | undefined {
  if (preview?.kind === 'excel') return preview.excel_url;
  if (preview?.kind === 'html') return preview.html_url;
  if (preview?.kind === 'image') return preview.image_url;
  return preview?.pdf_url;
}

/**
 * Downloads the file that a preview shows, anew for each round. The last one stays on view until the next is there,
 * and its address is released with it.
 */
export function usePreviewFile(preview: ArtifactPreview | undefined, round: number) {
  const [file, setFile] = useState<PreviewFile>({ status: 'loading' });
  const path = previewFilePath(preview);
  const kind = preview?.kind;

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new round asks again for the same file
  useEffect(() => {
    if (!path) return;
    const gone = new AbortController();
    download(path, kind, gone.signal)
      .catch((): PreviewFile => ({ status: 'failed' }))
      .then((next) => (gone.signal.aborted ? release(next) : setFile(next)));
    return () => gone.abort();
  }, [path, kind, round]);

  useEffect(() => () => release(file), [file]);

  return [file, setFile] as const;
}

async function download(
  path: string,
  kind: ArtifactPreview['kind'] | undefined,
  signal: AbortSignal,
): Promise<PreviewFile> {
  const blob = await rendererApiClient.getBlob(path, { signal });
  if (kind === 'html') return { status: 'ready', kind, html: await blob.text() };
  const shownKind = kind === 'excel' || kind === 'image' ? kind : 'pdf';
  return { status: 'ready', kind: shownKind, objectUrl: URL.createObjectURL(blob) };
}

function release(file: PreviewFile): void {
  if ('objectUrl' in file) URL.revokeObjectURL(file.objectUrl);
}
