import type { RunEvent, RunRequest } from '#shared/service-api/runs.ts';
import type { ImageStore } from '../../conversations/image-store.ts';
import type { DocumentReader } from '../../documents/document-reader.ts';
import type { StoredFiles } from '../../storage/stored-files.ts';

export interface ContextNeeds {
  images: ImageStore;
  files: StoredFiles;
  reader: DocumentReader;
}

/** What came along with a question, as text: the marked passage and the words of attached images. */
export async function* readContext(
  needs: ContextNeeds,
  request: RunRequest,
  signal: AbortSignal,
): AsyncGenerator<RunEvent, string> {
  const context = [request.selected_content ?? ''];
  for (const id of request.images) {
    const activity = { type: 'activity', id, tool: 'view_file' } as const;
    yield { ...activity, status: 'running' };
    const text = await readImage(needs, id, signal).catch(() => undefined);
    yield { ...activity, status: text === undefined ? 'failed' : 'completed' };
    context.push(text ?? '');
  }
  return context.join('\n').trim();
}

async function readImage(
  { images, files, reader }: ContextNeeds,
  id: string,
  signal: AbortSignal,
): Promise<string> {
  const image = images.byId(id);
  if (!image) throw new Error('No such image');
  await using work = await files.workFolder();
  const { filename, content_type: contentType } = image;
  const file = { path: files.image(id), filename, contentType, workDir: work.path };
  return await reader.readText(file, signal);
}
