import { randomUUID } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Protocol } from 'devtools-protocol';
import type { DevToolsSession } from '../browser/devtools-connection.ts';
import type { Page } from '../browser/page.ts';
import { DownloadItem, type DownloadStart } from '../session/download-item.ts';
import type { Session } from '../session/session.ts';

/** Announces downloads started by the page, or by the application through `downloadURL`. */
export class PageDownloads {
  readonly #session: Session;
  readonly #mayBegin: (item: DownloadItem) => boolean;

  constructor(session: Session, mayBegin: (item: DownloadItem) => boolean) {
    this.#session = session;
    this.#mayBegin = mayBegin;
  }

  follow(page: Page, browser: DevToolsSession): void {
    /** The last document that was requested, if that was by a click. */
    let clickedUrl: string | undefined;
    page.session.on('Network.requestWillBeSent', ({ type, request, hasUserGesture }) => {
      if (type === 'Document') clickedUrl = hasUserGesture ? request.url : undefined;
    });
    page.session.on('Page.downloadWillBegin', ({ guid, url, suggestedFilename }) => {
      const cancel = () => void browser.send('Browser.cancelDownload', { guid }).catch(() => {});
      const hasUserGesture = clickedUrl === url;
      const item = this.#announce({
        url,
        filename: suggestedFilename,
        totalBytes: 0,
        hasUserGesture,
        cancel,
      });
      const onProgress = (progress: Protocol.Browser.DownloadProgressEvent) => {
        if (progress.guid !== guid) return;
        if (progress.state !== 'inProgress') browser.off('Browser.downloadProgress', onProgress);
        item.progress(progress.receivedBytes, progress.totalBytes);
        if (progress.state === 'completed' && progress.filePath) void item.complete(progress.filePath);
        if (progress.state === 'canceled') item.fail();
      };
      browser.on('Browser.downloadProgress', onProgress);
    });
  }

  async fetch(url: string): Promise<void> {
    const stop = new AbortController();
    // Failed requests are announced as well, and fail afterwards.
    const response = await this.#session.fetch(url, { signal: stop.signal }).catch(() => Response.error());
    const item = this.#announce({
      url,
      filename: filenameOf(response, url),
      totalBytes: Number(response.headers.get('content-length') ?? 0),
      hasUserGesture: false,
      cancel: () => stop.abort(),
    });
    const { downloadFolder } = await this.#session.openContext();
    const file = path.join(downloadFolder, randomUUID());
    await mkdir(downloadFolder, { recursive: true });
    try {
      if (!response.ok) throw new Error(`${url} answered ${response.status}`);
      await pipeline(Readable.fromWeb((response.body ?? []) as never), createWriteStream(file));
    } catch {
      item.fail();
      return;
    }
    await item.complete(file);
  }

  #announce(start: DownloadStart): DownloadItem {
    const item = new DownloadItem(start);
    if (this.#mayBegin(item)) item.determineSavePath();
    else item.cancel();
    return item;
  }
}

function filenameOf({ headers }: Response, url: string): string {
  const disposition = headers.get('content-disposition') ?? '';
  const [, encoded] = /filename\*=UTF-8''([^;]+)/i.exec(disposition) ?? [];
  const [, plain] = /filename="?([^";]+)/i.exec(disposition) ?? [];
  const name = encoded ? decodeURIComponent(encoded) : (plain ?? decodeURIComponent(new URL(url).pathname));
  return path.basename(name) || 'download';
}
