/** What can be known of a PDF file, in the order in which it is told. */
export const PROPERTIES = [
  'fileName',
  'fileSize',
  'documentTitle',
  'author',
  'subject',
  'keywords',
  'created',
  'modified',
  'creator',
  'producer',
  'version',
  'pagesCount',
  'pageSize',
] as const;
export type Properties = Partial<Record<(typeof PROPERTIES)[number], string>>;
