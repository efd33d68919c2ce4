import { readFile } from 'node:fs/promises';
import { stripTypeScriptTypes } from 'node:module';
import path from 'node:path';
import type { Protocol } from 'devtools-protocol';
import type { Page } from '../../browser/page.ts';
import type { DialogAnswer, DialogQuestion } from './dialog-question.ts';
import { createFolder, findPlaces, findStart, readPlace } from './folders.ts';
import type { DialogMessages } from './page/messages.ts';

/** Nothing is there: what the page asks for is answered before it reaches the network. */
const ADDRESS = 'http://dialog.localhost/';

const MEDIA_TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.css': 'text/css',
  '.ts': 'text/javascript',
};

type Answers = {
  [Name in keyof DialogMessages]: (
    asked: DialogMessages[Name][0],
  ) => DialogMessages[Name][1] | Promise<DialogMessages[Name][1]>;
};

/** Shows a dialog in an empty page; without an answer once that closes. */
export async function showDialog(
  page: Page,
  question: DialogQuestion,
  language: string,
): Promise<DialogAnswer> {
  const { promise, resolve } = Promise.withResolvers<DialogAnswer>();
  page.once('closed', () => resolve({}));
  const answers: Answers = {
    start: async () => ({
      question,
      language,
      places: findPlaces(),
      ...(await findStart(question.defaultPath)),
    }),
    read: ({ folder, path }) => readPlace(folder, path),
    createFolder: ({ folder, name }) => createFolder(folder, name),
    answer(answer) {
      resolve(answer);
      return null;
    },
  };
  const respond = async (request: Protocol.Network.Request): Promise<[body: string, mediaType: string]> => {
    const name = new URL(request.url).pathname.slice(1);
    if (request.method === 'GET') return readPageFile(name || 'index.html');
    const answer = answers[name as keyof Answers] as (asked: unknown) => unknown;
    return [JSON.stringify(await answer(JSON.parse(request.postData ?? ''))), 'application/json'];
  };
  page.session.on('Fetch.requestPaused', async ({ requestId, request }) => {
    const [body, mediaType] = await respond(request);
    const responseHeaders = [{ name: 'Content-Type', value: `${mediaType}; charset=utf-8` }];
    const response = {
      requestId,
      responseCode: 200,
      responseHeaders,
      body: Buffer.from(body).toString('base64'),
    };
    // The page may have closed.
    await page.session.send('Fetch.fulfillRequest', response).catch(() => {});
  });
  await Promise.all([
    page.session.send('Fetch.enable', { patterns: [{ urlPattern: `${ADDRESS}*` }] }),
    page.resume(),
    page.session.send('Page.navigate', { url: ADDRESS }),
  ]);
  return promise;
}

async function readPageFile(name: string): Promise<[content: string, mediaType: string]> {
  const text = await readFile(path.join(import.meta.dirname, 'page', path.basename(name)), 'utf8');
  const extension = path.extname(name);
  return [extension === '.ts' ? stripTypeScriptTypes(text) : text, MEDIA_TYPES[extension] ?? 'text/plain'];
}
