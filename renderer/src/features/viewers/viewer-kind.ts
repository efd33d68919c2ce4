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
  return kindOfFile[endingOf(path)] ?? kindOfRendering[endingOf(renderUrl)] ?? 'pdf';
}

export function isNonTextViewer(kind: ViewerKind): kind is RenderedKind {
  return kind !== 'text' && kind !== 'markdown';
}

function endingOf(address: string): string {
  const fileName = address.replace(/[?#].*$/s, '').replace(/^.*[\\/]/s, '');
  return /\.([^.]*)$/.exec(fileName)?.[1]?.toLowerCase() ?? '';
}
