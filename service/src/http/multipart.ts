import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import type { Readable } from 'node:stream';
import { finished, pipeline } from 'node:stream/promises';
import { Busboy, type BusboyFileStream, type BusboyHeaders } from '@fastify/busboy';
import { HTTPException } from 'hono/http-exception';

const MAX_FIELDS = 20;
const MAX_FIELD_BYTES = 16 * 1024;

export interface ReceivedFile {
  content: BusboyFileStream;
  filename: string;
  contentType: string;
  /** Fields that precede the file. */
  fields: ReadonlyMap<string, string>;
}

/**
 * Parses a multipart form and streams its file to the handler. Always reads the whole form, because clients
 * only read the answer after sending everything.
 */
export async function receiveFile<Result>(
  request: IncomingMessage,
  sizeLimit: number,
  handle: (file: ReceivedFile) => Promise<Result>,
): Promise<Result> {
  const fields = new Map<string, string>();
  let received: { content: BusboyFileStream; result: Promise<Result> } | undefined;
  try {
    const limits = { files: 1, fileSize: sizeLimit, fields: MAX_FIELDS, fieldSize: MAX_FIELD_BYTES };
    const form = new Busboy({ headers: request.headers as BusboyHeaders, limits });
    form.on('field', (name, value) => fields.set(name, value));
    form.on('file', (_name, content, filename, _encoding, contentType) => {
      // The reader of the file gets the error as well; this listener keeps it from ending the process.
      content.on('error', () => {});
      received = { content, result: handle({ content, filename, contentType, fields }) };
      received.result.catch(() => {}).finally(() => content.resume());
    });
    await pipeline(request, form);
  } catch (cause) {
    received?.content.destroy(new Error('The form broke off', { cause }));
    await received?.result.catch(() => {});
    throw new HTTPException(400, { message: 'Not a whole multipart form', cause });
  }
  if (!received) throw new HTTPException(422, { message: 'The form has no file' });
  return received.result;
}

/**
 * Writes a file to disk and answers its MD5 digest. Reads the whole content even after an error, because
 * clients only read the answer after sending everything.
 */
export async function saveFile(content: Readable, path: string): Promise<string> {
  // The upload may have broken off while a place was made for the file.
  if (content.errored) throw content.errored;
  const hash = createHash('md5');
  content.on('data', (chunk) => hash.update(chunk));
  const file = createWriteStream(path);
  content.once('error', (error) => file.destroy(error));
  await finished(content.pipe(file));
  return hash.digest('hex');
}
