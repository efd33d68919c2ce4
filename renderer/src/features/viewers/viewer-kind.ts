export type ViewerKind = 'markdown' | 'text' | 'excel' | 'image' | 'html' | 'pdf';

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

/** Whether the viewer shows what the service renders, not the text on this machine. */
export function isNonTextViewer(kind: ViewerKind): boolean {
  return kind !== 'text' && kind !== 'markdown';
}

function endingOf(address: string): string {
  const fileName = address.replace(/[?#].*$/s, '').replace(/^.*[\\/]/s, '');
  return /\.([^.]*)$/.exec(fileName)?.[1]?.toLowerCase() ?? '';
}
