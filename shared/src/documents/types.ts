/** Supported document types by file extension. */
export const DOCUMENT_TYPE_GROUPS = {
  PDF: ['pdf'],
  WORD: ['doc', 'docx', 'docm', 'dot', 'dotx', 'dotm', 'odt', 'ott', 'fodt', 'rtf'],
  SPREADSHEET: [
    ...['xls', 'xlsx', 'xlsm', 'xlsb', 'xlt', 'xltx', 'xltm'],
    ...['ods', 'ots', 'fods', 'csv', 'tsv'],
  ],
  PRESENTATION: [
    ...['ppt', 'pptx', 'pptm', 'pot', 'potx', 'potm', 'pps', 'ppsx', 'ppsm'],
    ...['odp', 'otp', 'fodp'],
  ],
  TEXT: ['txt', 'md'],
  WEB: ['html', 'htm'],
  STRUCTURED: ['json', 'xml'],
  IMAGE: ['png', 'jpg', 'jpeg', 'tiff', 'bmp', 'gif'],
  HWP: ['hwp', 'hwpx'],
  CAD: ['dwg', 'dxf'],
} as const satisfies Record<string, readonly string[]>;

/** Extensions that only some builds synchronise. */
const FURTHER_SYNCED_EXTENSIONS = ['csv', 'tsv'];

/** Extensions of documents that are uploaded. */
export const SYNC_SUPPORTED_EXTENSIONS: readonly string[] = [
  ...['pdf', 'doc', 'docx', 'ppt', 'pptx', 'txt', 'md', 'html', 'htm', 'hwp', 'hwpx', 'dwg', 'dxf'],
  ...['xls', 'xlsx', 'xlsb'],
  ...FURTHER_SYNCED_EXTENSIONS,
  ...['jpg', 'jpeg', 'png'],
];

/** For extensions that are not in the table. */
export const UNKNOWN_CONTENT_TYPE = 'application/octet-stream';

/** Content types for uploads, by extension including the dot. */
export const CONTENT_TYPE_BY_EXTENSION: Readonly<Record<string, string>> = {
  '.pdf': 'application/pdf',

  '.doc': 'application/msword',
  '.dot': 'application/msword',
  '.docx': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  '.docm': 'application/vnd.ms-word.document.macroEnabled.12',
  '.dotx': 'application/vnd.openxmlformats-officedocument.wordprocessingml.template',
  '.dotm': 'application/vnd.ms-word.template.macroEnabled.12',
  '.odt': 'application/vnd.oasis.opendocument.text',
  '.ott': 'application/vnd.oasis.opendocument.text-template',
  '.fodt': 'application/vnd.oasis.opendocument.text-flat-xml',
  '.rtf': 'application/rtf',

  '.xls': 'application/vnd.ms-excel',
  '.xlt': 'application/vnd.ms-excel',
  '.xlsx': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  '.xlsm': 'application/vnd.ms-excel.sheet.macroEnabled.12',
  '.xlsb': 'application/vnd.ms-excel.sheet.binary.macroEnabled.12',
  '.xltx': 'application/vnd.openxmlformats-officedocument.spreadsheetml.template',
  '.xltm': 'application/vnd.ms-excel.template.macroEnabled.12',
  '.ods': 'application/vnd.oasis.opendocument.spreadsheet',
  '.ots': 'application/vnd.oasis.opendocument.spreadsheet-template',
  '.fods': 'application/vnd.oasis.opendocument.spreadsheet-flat-xml',
  '.csv': 'text/csv',
  '.tsv': 'text/tab-separated-values',

  '.ppt': 'application/vnd.ms-powerpoint',
  '.pot': 'application/vnd.ms-powerpoint',
  '.pps': 'application/vnd.ms-powerpoint',
  '.pptx': 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  '.pptm': 'application/vnd.ms-powerpoint.presentation.macroEnabled.12',
  '.potx': 'application/vnd.openxmlformats-officedocument.presentationml.template',
  '.potm': 'application/vnd.ms-powerpoint.template.macroEnabled.12',
  '.ppsx': 'application/vnd.openxmlformats-officedocument.presentationml.slideshow',
  '.ppsm': 'application/vnd.ms-powerpoint.slideshow.macroEnabled.12',
  '.odp': 'application/vnd.oasis.opendocument.presentation',
  '.otp': 'application/vnd.oasis.opendocument.presentation-template',
  '.fodp': 'application/vnd.oasis.opendocument.presentation-flat-xml',

  '.txt': 'text/plain',
  '.md': 'text/markdown',
  '.html': 'text/html',
  '.htm': 'text/html',
  '.json': 'application/json',
  '.xml': 'application/xml',

  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.tiff': 'image/tiff',
  '.bmp': 'image/bmp',
  '.gif': 'image/gif',

  '.hwp': 'application/x-hwp',
  '.hwpx': 'application/x-hwp',
  '.dwg': 'application/acad',
  '.dxf': 'application/dxf',
};
