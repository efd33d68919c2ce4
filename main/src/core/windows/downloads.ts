import path from 'node:path';
import { type DownloadItem, type Event, shell, type WebContents } from 'electron';

/** What Windows, macOS or Linux would run, install, mount or follow elsewhere rather than open as a document. */
const PROGRAM_EXTENSIONS = new Set(
  `action app appimage appinstaller applescript application appref-ms appx appxbundle bash bat bin chm cmd com
   command configprofile cpl csh deb desktop diagcab dmg exe fileloc gadget hta img inetloc inf ins iso jar jnlp
   js jse ksh lnk mobileconfig mpkg msc msi msix msixbundle msp mst osx oxt pif pkg pl prg ps1 ps1xml psc1 psm1
   py pyw pyz rb reg rpm run scf scpt scptd scr sct search-ms settingcontent-ms sh shb shs smi sparsebundle
   sparseimage sys terminal tool url vb vbe vbs vbscript vhd vhdx webloc website wflow workflow ws wsc wsf wsh
   xbap xll zsh`.split(/\s+/),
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
