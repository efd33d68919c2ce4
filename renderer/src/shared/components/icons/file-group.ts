import { DOCUMENT_TYPE_GROUPS } from '#shared/documents/types.ts';

export type FileGroup =
  'pdf' | 'hwp' | 'word' | 'spreadsheet' | 'presentation' | 'text' | 'web' | 'image' | 'other';

const groupExtensions: Record<Exclude<FileGroup, 'other'>, readonly string[]> = {
  pdf: DOCUMENT_TYPE_GROUPS.PDF,
  hwp: DOCUMENT_TYPE_GROUPS.HWP,
  word: DOCUMENT_TYPE_GROUPS.WORD,
  spreadsheet: DOCUMENT_TYPE_GROUPS.SPREADSHEET,
  presentation: DOCUMENT_TYPE_GROUPS.PRESENTATION,
  text: DOCUMENT_TYPE_GROUPS.TEXT,
  web: DOCUMENT_TYPE_GROUPS.WEB,
  image: [...DOCUMENT_TYPE_GROUPS.IMAGE, 'tif', 'webp', 'svg'],
};

const groupsByExtension = new Map(
  Object.entries(groupExtensions).flatMap(([group, extensions]) =>
    extensions.map((extension) => [extension, group as FileGroup]),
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
