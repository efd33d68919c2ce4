export type FileGroup =
  'pdf' | 'hwp' | 'word' | 'spreadsheet' | 'presentation' | 'text' | 'web' | 'image' | 'other';

const groupExtensions: Record<Exclude<FileGroup, 'other'>, string> = {
  pdf: 'pdf',
  hwp: 'hwp hwpx',
  word: 'doc docx docm dot dotx dotm odt ott fodt rtf',
  spreadsheet: 'xls xlsx xlsm xlsb xlt xltx xltm ods ots fods csv tsv',
  presentation: 'ppt pptx pptm pot potx potm pps ppsx ppsm odp otp fodp',
  text: 'txt md',
  web: 'html htm',
  image: 'png jpg jpeg tif tiff bmp gif webp svg',
};

const groupsByExtension = new Map(
  Object.entries(groupExtensions).flatMap(([group, extensions]) =>
    extensions.split(' ').map((extension) => [extension, group as FileGroup]),
  ),
);

export function fileGroupOf(fileName: string): FileGroup {
  return groupsByExtension.get(fileExtensionOf(fileName)) ?? 'other';
}

/** In lower case and without the dot; empty when the name has none. */
export function fileExtensionOf(fileName: string): string {
  const dot = fileName.lastIndexOf('.');
  return dot > 0 ? fileName.slice(dot + 1).toLowerCase() : '';
}
