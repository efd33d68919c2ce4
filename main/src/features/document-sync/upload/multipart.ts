import { randomBytes } from 'node:crypto';
import http, { type ClientRequest, type IncomingMessage } from 'node:http';
import https from 'node:https';
import { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { AppError } from '#shared/errors/app-error.ts';
import type { Agent } from '../../../core/net/proxied-connections.ts';
import { userFiles } from '../../../core/user-files/user-files.ts';
import { isUnchanged, UnsendableFile } from './file-check.ts';
import { isSuccess } from './storage-errors.ts';

const CHUNK_BYTES = 1024 * 1024;

export interface MultipartUpload {
  url: string;
  /** The form's fields ahead of the file. */
  fields: Readonly<Record<string, string>>;
  /** The file as it must still be when its last byte has been read. */
  filePath: string;
  fileSize: number;
  mtimeMs: number;
  /** How long the connection may be silent. */
  timeoutMs: number;
  signal?: AbortSignal;
  /** Whose connections are used. */
  agent?: Agent;
}

export interface UploadOutcome {
  statusCode: number;
  /** What the storage says about a refusal. */
  errorBody?: string;
}

/**
 * Sends a file in a form, straight from the disk. Fails when no answer comes or the file changes meanwhile.
 */
export async function postMultipartFile(upload: MultipartUpload): Promise<UploadOutcome> {
  const form = layOutForm(upload);
  const request = openRequest(upload, form);
  const answer = waitForAnswer(request);
  // Otherwise the request would fail with a reset connection instead of the original error.
  const body = Readable.from(readForm(upload, form)).on('error', (error) => request.destroy(error));
  const sending = pipeline(body, request).catch(() => {
    // Either the request failed as well, or the answer came before the whole file was sent.
  });
  try {
    return await readOutcome(await answer);
  } finally {
    if (!request.writableFinished) request.destroy();
    await sending;
  }
}

interface Form {
  boundary: string;
  head: Buffer;
  tail: Buffer;
}

function layOutForm({ fields }: MultipartUpload): Form {
  const boundary = randomBytes(24).toString('hex');
  const fieldParts = Object.entries(fields).map(
    ([name, value]) => `--${boundary}\r\nContent-Disposition: form-data; name="${name}"\r\n\r\n${value}\r\n`,
  );
  const fileHead =
    `--${boundary}\r\nContent-Disposition: form-data; name="file"; filename="upload"\r\n` +
    'Content-Type: application/octet-stream\r\n\r\n';
  return {
    boundary,
    head: Buffer.from(fieldParts.join('') + fileHead),
    tail: Buffer.from(`\r\n--${boundary}--\r\n`),
  };
}

function openRequest(
  { url, fileSize, timeoutMs, signal, agent }: MultipartUpload,
  { boundary, head, tail }: Form,
): ClientRequest {
  const target = new URL(url);
  const request = (target.protocol === 'https:' ? https : http).request(target, {
    method: 'POST',
    agent,
    headers: {
      'Content-Type': `multipart/form-data; boundary=${boundary}`,
      'Content-Length': head.length + fileSize + tail.length,
    },
    timeout: timeoutMs,
    signal,
  });
  return request.on('timeout', () => {
    request.destroy(
      new AppError({
        code: ['FileUploader', 'Network', 'Timeout'],
        message: `Upload idle timeout after ${timeoutMs}ms`,
        networkCode: 'ETIMEDOUT',
        timeoutMs,
      }),
    );
  });
}

function waitForAnswer(request: ClientRequest): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => request.on('response', resolve).on('error', reject));
}

async function readOutcome(response: IncomingMessage): Promise<UploadOutcome> {
  const { statusCode = 0 } = response;
  if (!isSuccess(statusCode)) return { statusCode, errorBody: await text(response) };
  await pipeline(response, async (body) => {
    for await (const _ of body);
  });
  return { statusCode };
}

/**
 * Yields the form. If the file has changed, it stops before the end, so that the storage rejects the
 * upload.
 */
async function* readForm({ filePath, fileSize, mtimeMs }: MultipartUpload, { head, tail }: Form) {
  yield head;
  try {
    for (let position = 0; position < fileSize; ) {
      const length = Math.min(fileSize - position, CHUNK_BYTES);
      const { bytes, status } = await userFiles.readPart(filePath, position, length);
      if (bytes.length === 0 || !isUnchanged({ size: fileSize, mtimeMs }, status)) {
        throw new UnsendableFile('changed');
      }
      yield bytes;
      position += bytes.length;
    }
  } catch (error) {
    throw error instanceof UnsendableFile ? error : new UnsendableFile('unreadable', error);
  }
  yield tail;
}
