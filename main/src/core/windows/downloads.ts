import path from 'node:path';
import { type DownloadItem, type Event, shell, type WebContents } from 'electron';

/** What Windows, macOS or Linux would run, install or mount rather than open as a document. */
const PROGRAM_EXTENSIONS = new Set(
  `app action appimage appinstaller application appref-ms appx appxbundle bash bat bin chm cmd com command cpl csh
   deb desktop dmg exe gadget hta img inf ins iso jar jnlp js jse ksh lnk mpkg msc msi msix msixbundle msp mst osx
   pif pkg prg ps1 ps1xml psc1 psm1 py pyw pyz reg rpm run scf scpt scptd scr sct settingcontent-ms sh shb shs sys
   terminal tool url vb vbe vbs vhd vhdx webloc workflow ws wsc wsf wsh xbap zsh`.split(/\s+/),
);

/** Opens what the page's own downloads have saved, once each is complete. */
export function attachDownloadHandler(page: WebContents): void {
  const { session } = page;
  const watchOwnDownload = (_event: Event, download: DownloadItem, source: WebContents) => {
    if (source !== page) return;
    download.once('done', (_done, state) => {
      const savePath = download.getSavePath();
      if (state === 'completed' && savePath) void openDownloadedFile(savePath);
    });
  };
  session.on('will-download', watchOwnDownload);
  page.once('destroyed', () => session.off('will-download', watchOwnDownload));
}

export async function openDownloadedFile(savePath: string): Promise<void> {
  if (isProgram(savePath)) {
    shell.showItemInFolder(savePath);
    return;
  }
  const error = await shell.openPath(savePath).catch((thrown: unknown) => thrown);
  if (!error) return;
  console.warn('[DOWNLOAD] 저장한 파일을 기본 앱으로 열지 못했습니다:', error);
  shell.showItemInFolder(savePath);
}

function isProgram(filePath: string): boolean {
  // Windows ignores dots and blanks at the end of a name.
  const extension = path.extname(filePath.replace(/[. ]+$/, ''));
  return PROGRAM_EXTENSIONS.has(extension.slice(1).toLowerCase());
}
