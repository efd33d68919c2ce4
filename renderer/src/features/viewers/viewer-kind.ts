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

/** For the formats into which the service converts files without a viewer of their own. */
const kindOfRendering: Record<string, ViewerKind> = {
  xlsx: 'excel',
  jpg: 'image',
  jpeg: 'image',
  png: 'image',
};

/** Chooses the viewer by the file's name, then by the name of the service's rendering. */
export function viewerKindForPath(path: string, renderUrl = ''): ViewerKind {
  // In addresses "?" and "#" end the path, but file names may contain them.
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
