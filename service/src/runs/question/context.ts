import { randomUUID } from 'node:crypto';
import type { RunEvent } from '#shared/service-api/runs.ts';
import type { ImageStore } from '../../conversations/image-store.ts';
import type { DocumentReader } from '../../documents/document-reader.ts';
import type { StoredFiles } from '../../storage/stored-files.ts';
import type { ResponseStore } from '../../tool-responses/response-store.ts';
import type { Turn } from '../turn.ts';

export interface ContextNeeds {
  images: ImageStore;
  files: StoredFiles;
  reader: DocumentReader;
  responses: ResponseStore;
}

/** What came along with a question, as text: the marked passage and the words of attached images. */
export async function* readContext(
  needs: ContextNeeds,
  { conversationId, request }: Turn,
  signal: AbortSignal,
): AsyncGenerator<RunEvent, string> {
  const context = [request.selected_content ?? ''];
  for (const id of request.images) {
    const activity = {
      type: 'activity',
      id: randomUUID(),
      tool: 'view_file',
      detail: needs.images.byId(id)?.filename,
    } as const;
    yield { ...activity, status: 'running' };
    const text = await readImage(needs, id, signal).catch(() => undefined);
    if (text === undefined) yield { ...activity, status: 'failed' };
    else {
      const response = needs.responses.keep(conversationId, activity.id, { text });
      yield { ...activity, status: 'completed', response };
    }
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
