import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { appendFile, mkdtemp, rm, stat, truncate, utimes, writeFile } from 'node:fs/promises';
import { createServer, request as httpRequest, type IncomingMessage, type ServerResponse } from 'node:http';
import https from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import tls from 'node:tls';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { receiveFile, saveFile } from '#service/http/multipart.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { companyCertificate } from '#shared/testing/company-certificate.ts';
import { networkCodeOf } from '../../../core/net/network-code.ts';
import { ProxiedConnections } from '../../../core/net/proxied-connections.ts';
import { postMultipartFile } from './multipart.ts';
import { classifyStorageError, isPolicyExpired, isRetryableStorageFailure } from './storage-errors.ts';

let cleanup: AsyncDisposableStack;
let folder: string;
beforeEach(async () => {
  cleanup = new AsyncDisposableStack();
  folder = await mkdtemp(join(tmpdir(), 'torvan-upload-'));
  cleanup.defer(() => rm(folder, { recursive: true }));
});
afterEach(() => cleanup.disposeAsync());

async function startStorage(
  answer: (request: IncomingMessage, response: ServerResponse) => unknown,
  server = createServer(),
): Promise<string> {
  server.on('request', (request, response) => void answer(request, response));
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  cleanup.defer(async () => {
    server.close();
    server.closeAllConnections();
  });
  const scheme = server instanceof https.Server ? 'https' : 'http';
  return `${scheme}://127.0.0.1:${(server.address() as AddressInfo).port}/bucket?signature=a%2Fb+c`;
}

async function makeFile(content: string | Buffer) {
  const filePath = join(folder, '보고서.pdf');
  await writeFile(filePath, content);
  const { size, mtimeMs } = await stat(filePath);
  return { filePath, fileSize: size, mtimeMs };
}

const request = { fields: {}, timeoutMs: 10_000 };

test('a form arrives as it was laid out, with its length told in bytes', async () => {
  const content = Buffer.alloc(700_000, '가나다');
  const received: object[] = [];
  const url = await startStorage(async (message, response) => {
    await receiveFile(message, 1e9, async ({ content: stream, filename, contentType, fields }) => {
      const md5 = await saveFile(stream, join(folder, 'received'));
      received.push({ path: message.url, filename, contentType, fields: [...fields], md5 });
    });
    response.writeHead(204).end();
  });
  const outcome = await postMultipartFile({
    ...request,
    ...(await makeFile(content)),
    url,
    fields: { key: '문서/1', policy: 'p=' },
  });
  expect(outcome).toEqual({ statusCode: 204 });
  expect(received).toEqual([
    {
      path: '/bucket?signature=a%2Fb+c',
      filename: 'upload',
      contentType: 'application/octet-stream',
      fields: [
        ['key', '문서/1'],
        ['policy', 'p='],
      ],
      md5: createHash('md5').update(content).digest('hex'),
    },
  ]);
});

test('secure uploads share a connection, which certificates of the system may vouch for', async () => {
  const trusted = tls.getCACertificates('default');
  cleanup.defer(() => tls.setDefaultCACertificates(trusted));
  const server = https.createServer(companyCertificate);
  let connections = 0;
  server.on('secureConnection', () => connections++);
  const url = await startStorage(async (message, response) => {
    await text(message);
    response.writeHead(204).end();
  }, server);
  const file = await makeFile('x');
  const uploads = new ProxiedConnections(async () => 'DIRECT');
  const send = () => uploads.send(url, (agent) => postMultipartFile({ ...request, ...file, url, agent }));
  await expect(send()).rejects.toThrow('certificate');
  tls.setDefaultCACertificates([...trusted, companyCertificate.cert]);
  for (let i = 0; i < 3; i++) expect(await send()).toEqual({ statusCode: 204 });
  expect(connections).toBe(1);
});

test.each([
  ['the proxy of the system', 'PROXY live; DIRECT', 1],
  ['the next proxy where one is out of reach', 'PROXY dead; PROXY live', 1],
  ['the direct way where the proxy is out of reach', 'PROXY dead; DIRECT', 0],
  ['the direct way where only the browser could take another', 'SOCKS5 live', 0],
])('files go by %s', async (_name, ways, expectedCalls) => {
  const url = await startStorage(async (message, response) => {
    await text(message);
    response.writeHead(204).end();
  });
  const proxied: string[] = [];
  const proxy = await startStorage((message, response) => {
    proxied.push(`${message.url}`);
    const { method, headers } = message;
    message.pipe(
      httpRequest(`${message.url}`, { method, headers }, ({ statusCode = 0 }) =>
        response.writeHead(statusCode).end(),
      ),
    );
  });
  const resolved = ways.replace('live', new URL(proxy).host).replace('dead', '127.0.0.1:1');
  const uploads = new ProxiedConnections(async () => resolved);
  const upload = { ...request, ...(await makeFile('x')), url };
  expect(await uploads.send(url, (agent) => postMultipartFile({ ...upload, agent }))).toEqual({
    statusCode: 204,
  });
  expect(proxied).toEqual(expectedCalls > 0 ? [url] : []);
});

test('a refusal is told with its text, also when it comes before the file is through', async () => {
  const url = await startStorage((_message, response) => response.writeHead(403).end('<Code>No</Code>'));
  const outcome = await postMultipartFile({ ...request, ...(await makeFile(Buffer.alloc(20e6))), url });
  expect(outcome).toEqual({ statusCode: 403, errorBody: '<Code>No</Code>' });
});

describe('a file that changes on its way is not taken for the one announced', () => {
  test.each([
    ['longer', (path: string) => appendFile(path, 'more')],
    ['shorter', (path: string) => truncate(path, 10)],
    ['another of the same length', (path: string) => utimes(path, new Date(), new Date(0))],
  ])('%s', async (_name, change) => {
    const file = await makeFile(Buffer.alloc(20e6));
    let wasWhole: boolean | undefined;
    const url = await startStorage(async (message) => {
      await change(file.filePath);
      wasWhole = await text(message).then(
        () => true,
        () => false,
      );
    });
    await expect(postMultipartFile({ ...request, ...file, url })).rejects.toMatchObject({
      problem: 'changed',
    });
    await expect.poll(() => wasWhole).toBe(false);
  });
});

test('a storage that falls silent ends the call', async () => {
  const url = await startStorage(() => {});
  const sent = postMultipartFile({ ...request, ...(await makeFile('x')), url, timeoutMs: 50 });
  const error = await sent.catch((thrown: unknown) => thrown);
  expect(error).toBeInstanceOf(AppError);
  expect(networkCodeOf(error)).toBe('ETIMEDOUT');
});

test('a missing file, a closed port and a cancelled upload have their own reasons', async () => {
  const file = await makeFile('x');
  const url = await startStorage(() => {});
  const missing = { ...request, ...file, url, filePath: join(folder, 'none') };
  await expect(postMultipartFile(missing)).rejects.toMatchObject({ problem: 'unreadable' });
  const codeOf = (changes: object) =>
    postMultipartFile({ ...request, ...file, url, ...changes }).catch((error: unknown) =>
      networkCodeOf(error),
    );
  expect(await codeOf({ url: 'http://127.0.0.1:1/' })).toBe('ECONNREFUSED');
  expect(await codeOf({ signal: AbortSignal.abort() })).toBe('ABORT_ERR');
});

describe('what a refusal means', () => {
  const refusal = (code: string, message = 'no') =>
    `<Error><Code>${code}</Code><Message>${message}</Message></Error>`;

  test.each([
    [503, undefined, true],
    [507, refusal('InternalError'), false],
    [400, refusal('ExpiredToken'), true],
    [400, refusal('EntityTooLarge'), false],
    [403, undefined, false],
  ])('%d %s: worth another attempt %s', (status, body, expected) => {
    expect(isRetryableStorageFailure(status, body)).toBe(expected);
  });

  test.each([
    [403, refusal('AccessDenied', 'Invalid: Policy expired.'), true],
    [400, refusal('AccessDenied', 'Invalid: Policy expired.'), false],
    [403, refusal('AccessDenied'), false],
  ])('%d %s: expired %s', (status, body, expected) => {
    expect(isPolicyExpired(status, body)).toBe(expected);
  });

  test('its parts are taken where they stand', () => {
    const body = '<Error><Code></Code><Message>a &lt; b</Message><RequestID>7</RequestID></Error>';
    expect(classifyStorageError(body)).toEqual({ message: 'a &lt; b', requestId: '7' });
    expect(classifyStorageError('<html></html>')).toBeUndefined();
  });
});
