import type { CitationTarget } from '../../page-values/citation-target.ts';
import type { Rendering } from '../rendering/rendering-reader.ts';

export interface ExcelViewerProps extends Rendering {
  filePath: string;
  citation?: CitationTarget;
  onContentSettled?(error?: Error): void;
}

export function ExcelViewer(_props: ExcelViewerProps) {
  return null;
}
