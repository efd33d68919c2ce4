/** What people call the program that shows their folders. */
export function fileManagerDisplayName(language: string, platform = window.platform): string {
  const isEnglish = language.startsWith('en');
  switch (platform) {
    case 'win32':
      return isEnglish ? 'File Explorer' : '파일탐색기';
    case 'darwin':
      return 'Finder';
    default:
      return isEnglish ? 'File Manager' : '파일 관리자';
  }
}
