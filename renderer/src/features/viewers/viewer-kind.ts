type TextKind = 'markdown' | 'text';
/** What is shown as the service renders it. */
export type RenderedKind = 'excel' | 'image' | 'html' | 'pdf';
export type ViewerKind = TextKind | RenderedKind;

const kindOfFile: Record<string, ViewerKind> = {
  md: 'markdown',
  markdown: 'markdown',
  txt: 'text',
  xls: 'excel',
  xlsx: 'excel',
  xlsb: 'excel',
  csv: 'excel',
  tsv: 'excel',
  jpg: 'image',
  jpeg: 'image',
  png: 'image',
  html: 'html',
  htm: 'html',
};

/** In what the service makes of files that have no viewer of their own. */
const kindOfRendering: Record<string, ViewerKind> = {
  xlsx: 'excel',
  jpg: 'image',
  jpeg: 'image',
  png: 'image',
};

/** Which viewer shows a file: its own name decides, then that of what the service shows in its place. */
export function viewerKindForPath(path: string, renderUrl = ''): ViewerKind {
  // An address ends at these signs, but a file may have them in its name.
  const own = kindOfFile[endingOf(withoutQuery(path))] ?? kindOfFile[endingOf(path)];
  return own ?? kindOfRendering[endingOf(withoutQuery(renderUrl))] ?? 'pdf';
}

export function isNonTextViewer(kind: ViewerKind): kind is RenderedKind {
  return kind !== 'text' && kind !== 'markdown';
}

function withoutQuery(address: string): string {
  return address.replace(/[?#].*$/s, '');
}

function endingOf(path: string): string {
  const fileName = path.replace(/^.*[\\/]/s, '');
  return /\.([^.]*)$/.exec(fileName)?.[1]?.toLowerCase() ?? '';
}
