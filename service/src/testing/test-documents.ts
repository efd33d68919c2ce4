import { createHash } from 'node:crypto';
import { setTimeout as delay } from 'node:timers/promises';
import type {
  ServerDocument,
  UploadTicketRequest,
  UploadTicketResult,
} from '#shared/service-api/documents.ts';
import type { TestClient } from './test-client.ts';

export interface TestFile {
  filename: string;
  content: string | Buffer<ArrayBuffer>;
  content_type?: string;
}

export async function createProject(client: TestClient): Promise<number> {
  return (await client.post('/projects', { project_name: 'Test' })).body.project_id;
}

export function ticketFor(
  project_id: number,
  { filename, content, content_type }: TestFile,
): UploadTicketRequest {
  return {
    filename,
    content_type: content_type ?? 'text/plain',
    md5_hash: createHash('md5').update(content).digest('hex'),
    last_modified_at: new Date().toISOString(),
    project_id,
    file_path: `/documents/${filename}`,
  };
}

export function sendFile({ presigned_url, upload_fields }: UploadTicketResult, content: TestFile['content']) {
  const form = new FormData();
  for (const [name, value] of Object.entries(upload_fields ?? {})) form.append(name, value);
  form.append('file', new Blob([content]), 'upload');
  return fetch(presigned_url ?? '', { method: 'POST', body: form });
}

/** Takes files all the way into a project; resolves when the service has read them. */
export async function addDocuments(
  client: TestClient,
  projectId: number,
  files: readonly TestFile[],
): Promise<ServerDocument[]> {
  await uploadDocuments(client, projectId, files);
  return untilRead(client, projectId);
}

/** At most 50 at once. */
export async function uploadDocuments(
  client: TestClient,
  projectId: number,
  files: readonly TestFile[],
): Promise<void> {
  const documents = files.map((file) => ticketFor(projectId, file));
  const { results } = (await client.post('/documents/upload/bulk', { documents })).body;
  await Promise.all(files.map((file, i) => results[i].presigned_url && sendFile(results[i], file.content)));
}

export async function untilRead(
  client: TestClient,
  projectId: number,
  intervalMs = 20,
): Promise<ServerDocument[]> {
  while (true) {
    const documents: ServerDocument[] = (await client.get(`/v2/projects/${projectId}/documents`)).body;
    if (documents.every(({ status }) => status === 'COMPLETED' || status === 'FAILED')) return documents;
    await delay(intervalMs);
  }
}
