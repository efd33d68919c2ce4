import type { ConfigService } from '../../../core/config/config-service.ts';
import type { DocumentScans } from '../document-scans.ts';

export interface DocumentCountOptions {
  configService: Pick<ConfigService, 'get'>;
  documentScans: Pick<DocumentScans, 'countSupportedFiles'>;
}

/** Number of documents that a folder would add to an integrated project. */
export async function countSupportedDocuments(
  folderPath: string,
  { configService, documentScans }: DocumentCountOptions,
): Promise<number> {
  const include = [...configService.get('sync.includePatterns')];
  const exclude = [...configService.get('sync.excludePatterns')];
  return documentScans.countSupportedFiles(folderPath, { include, exclude });
}
