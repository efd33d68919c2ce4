import type { Artifact, ArtifactPreview } from '#shared/service-api/artifacts.ts';

interface Format {
  kind: Artifact['kind'];
  contentType: string;
  preview: ArtifactPreview['kind'];
}

const word = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';
const workbook = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';
const presentation = 'application/vnd.openxmlformats-officedocument.presentationml.presentation';

/** The files that runs make, by their ending. */
export const formats = {
  xlsx: { kind: 'xlsx', contentType: workbook, preview: 'excel' },
  csv: { kind: 'csv', contentType: 'text/csv; charset=utf-8', preview: 'table' },
  docx: { kind: 'docx', contentType: word, preview: 'pdf' },
  pptx: { kind: 'pptx', contentType: presentation, preview: 'pdf' },
  pdf: { kind: 'pdf', contentType: 'application/pdf', preview: 'pdf' },
  html: { kind: 'html', contentType: 'text/html; charset=utf-8', preview: 'html' },
  md: { kind: 'txt', contentType: 'text/markdown; charset=utf-8', preview: 'text' },
  txt: { kind: 'txt', contentType: 'text/plain; charset=utf-8', preview: 'text' },
  png: { kind: 'image', contentType: 'image/png', preview: 'image' },
} as const satisfies Record<string, Format>;

export type FileFormat = keyof typeof formats;

/** The files in an artifact's folder. */
export const artifactFiles = { file: 'file', content: 'content.json', preview: 'preview' } as const;

/** The one that a preview shows: the artifact itself, unless viewers need another form of it. */
export function shownFile(format: FileFormat): string | undefined {
  const { preview } = formats[format];
  if (preview === 'text') return undefined;
  return preview === 'table' || preview === 'pdf' ? artifactFiles.preview : artifactFiles.file;
}
