import { extname } from 'node:path';

const endings = {
  plainText: 'txt',
  markdown: 'md markdown',
  webPage: 'html htm',
  commaSeparated: 'csv',
  tabSeparated: 'tsv',
  json: 'json',
  xml: 'xml',
  pdf: 'pdf',
  openXml: 'docx docm dotx dotm pptx pptm potx potm ppsx ppsm hwpx',
  openDocument: 'odt ott odp otp',
  flatOpenDocument: 'fodt fodp',
  richText: 'rtf',
  word97: 'doc dot',
  powerPoint97: 'ppt pot pps',
  hwp5: 'hwp',
  workbook: 'xlsx xlsm xlsb xltx xltm xls xlt ods ots fods',
};

export type DocumentKind = keyof typeof endings | 'image';

const kinds = new Map<string, DocumentKind>(
  Object.entries(endings).flatMap(([kind, list]) =>
    list.split(' ').map((ending) => [`.${ending}`, kind as DocumentKind] as const),
  ),
);

/** How a document is read; undefined when it can't be. Pictures out of the clipboard have no name to go by. */
export function kindOf(filename: string, contentType: string): DocumentKind | undefined {
  return contentType.startsWith('image/') ? 'image' : kinds.get(extname(filename).toLowerCase());
}
