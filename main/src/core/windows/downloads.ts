import path from 'node:path';
import { type DownloadItem, type Event, shell, type WebContents } from 'electron';
import type { DownloadEnd } from '#shared/ipc/namespaces/app.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { userFiles } from '../user-files/user-files.ts';

const log = areaLog('DOWNLOAD');

/**
 * Types that are safe to open. Everything else might run code, install, mount or redirect, and is only shown
 * in its folder; that includes formats with macros such as .doc, .xls and .ppt, and those with scripts such as .html
 * and .svg, which a browser would run as a file of this computer.
 */
const DOCUMENT_EXTENSIONS = new Set(
  `pdf txt md markdown csv tsv json log epub
   docx xlsx pptx odt ods odp rtf hwp hwpx pages numbers key
   png jpg jpeg gif webp bmp tif tiff heic avif
   mp3 m4a wav ogg flac mp4 m4v mov webm avi mkv`.split(/\s+/),
);

/** Opens files that the page has downloaded, once they are complete. */
export function attachDownloadHandler(
  page: WebContents,
  tell: { downloadBegun(url: string): void; downloadEnded(url: string, end: DownloadEnd): void },
): void {
  const { session } = page;
  const watchOwnDownload = (_event: Event, download: DownloadItem, source: WebContents) => {
    if (source !== page) return;
    tell.downloadBegun(download.getURL());
    let isInterrupted = false;
    download.on('updated', (_updated, state) => {
      if (state !== 'interrupted') return;
      // Nobody resumes interrupted downloads.
      isInterrupted = true;
      download.cancel();
    });
    download.once('done', (_done, state) => {
      const savePath = download.getSavePath();
      if (isInterrupted || state === 'interrupted') {
        void reasonOf(download).then((reason) => tell.downloadEnded(download.getURL(), reason));
        return;
      }
      tell.downloadEnded(download.getURL(), state);
      if (state === 'completed' && savePath) void openDownloadedFile(savePath);
    });
  };
  session.on('will-download', watchOwnDownload);
  page.once('destroyed', () => session.off('will-download', watchOwnDownload));
}

/** Electron doesn't say why a download was interrupted. What had arrived of the file has been deleted by now. */
async function reasonOf(download: DownloadItem): Promise<DownloadEnd> {
  const savePath = download.getSavePath();
  if (!savePath) return 'interrupted';
  const needed = Math.max(download.getTotalBytes(), download.getReceivedBytes() + 1);
  const free = await userFiles.freeSpace(path.dirname(savePath)).catch(() => Number.POSITIVE_INFINITY);
  return free < needed ? 'diskFull' : 'interrupted';
}

async function openDownloadedFile(savePath: string): Promise<void> {
  // Without trimming: Windows ignores trailing dots and blanks, so such a name may hide another type.
  if (!DOCUMENT_EXTENSIONS.has(path.extname(savePath).slice(1).toLowerCase())) {
    shell.showItemInFolder(savePath);
    return;
  }
  const error = await shell.openPath(savePath).catch((thrown: unknown) => thrown);
  if (!error) return;
  log.warn('저장한 파일을 기본 앱으로 열지 못했습니다:', error);
  shell.showItemInFolder(savePath);
}
