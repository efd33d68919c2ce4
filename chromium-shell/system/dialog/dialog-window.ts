import type { Protocol } from 'devtools-protocol';
import type { Page } from '../../browser/page.ts';
import type { DialogAnswer } from './dialog-question.ts';
import { createFolder, findPlaces, findStart, readPlace } from './folders.ts';
import type { AskedQuestion, DialogMessages } from './page/messages.ts';
import { readPageFiles } from './page-files.ts';

/** Nothing listens here: requests are answered through DevTools. */
const ADDRESS = 'http://dialog.localhost/';

type Answers = {
  [Name in keyof DialogMessages]: (
    asked: DialogMessages[Name][0],
  ) => DialogMessages[Name][1] | Promise<DialogMessages[Name][1]>;
};

/** The page that shows a dialog. */
export class DialogWindow {
  readonly #asked: AskedQuestion;
  /** Read while the browser is starting. */
  readonly #files = readPageFiles();

  constructor(asked: AskedQuestion) {
    this.#asked = asked;
  }

  /** Shows the dialog in an empty page; undefined if the page is closed without an answer. */
  async show(page: Page): Promise<DialogAnswer> {
    const { promise, resolve } = Promise.withResolvers<DialogAnswer>();
    page.once('closed', () => resolve({}));
    const answers = this.#answers(resolve);
    page.session.on('Fetch.requestPaused', async ({ requestId, request }) => {
      const [body, mediaType] = await this.#respond(request, answers);
      const response = {
        requestId,
        responseCode: 200,
        responseHeaders: [{ name: 'Content-Type', value: `${mediaType}; charset=utf-8` }],
        body: Buffer.from(body).toString('base64'),
      };
      // The page may be closed.
      await page.session.send('Fetch.fulfillRequest', response).catch(() => {});
    });
    await page.session.send('Fetch.enable', { patterns: [{ urlPattern: `${ADDRESS}*` }] });
    // Navigating a paused page would crash it.
    await page.resume();
    const { errorText } = await page.session.send('Page.navigate', { url: ADDRESS });
    // Escape stops a page that is still loading.
    return errorText ? {} : promise;
  }

  #answers(onAnswer: (answer: DialogAnswer) => void): Answers {
    const asked = this.#asked;
    return {
      start: async () => ({
        ...asked,
        places: findPlaces(),
        ...(await findStart(asked.question.defaultPath)),
      }),
      read: ({ folder, path }) => readPlace(folder, path),
      createFolder: ({ folder, name }) => createFolder(folder, name),
      answer(answer) {
        onAnswer(answer);
        return null;
      },
    };
  }

  async #respond(
    { url, method, postData = '' }: Protocol.Network.Request,
    answers: Answers,
  ): Promise<[body: string, mediaType: string]> {
    const name = new URL(url).pathname.slice(1);
    if (method === 'GET') {
      const file = (await this.#files).get(name || 'index.html');
      return [file?.content ?? '', file?.mediaType ?? 'text/plain'];
    }
    const answer = answers[name as keyof Answers] as (asked: unknown) => unknown;
    return [JSON.stringify(await answer(JSON.parse(postData))), 'application/json'];
  }
}
