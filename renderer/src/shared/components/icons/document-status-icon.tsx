import { Folder } from 'lucide-react';
import { AlertIcon } from './alert-icon.tsx';
import { fileExtensionOf, fileGroupOf } from './file-group.ts';
import { FileTypeIcon } from './file-type-icon.tsx';
import { Spinner } from './spinner.tsx';

export type DocumentStatus = 'PENDING' | 'PROCESSING' | 'COMPLETED' | 'FAILED';

interface DocumentStatusIconProps {
  fileName: string;
  isFolder: boolean;
  status?: DocumentStatus | null;
  isValidForUpload?: boolean;
  showDocumentStatus?: boolean;
  size?: number;
}

/** How far a document has come while that matters; afterwards what kind of file it is. */
export function DocumentStatusIcon({
  fileName,
  isFolder,
  status,
  isValidForUpload = false,
  showDocumentStatus = true,
  size = 16,
}: DocumentStatusIconProps) {
  if (isFolder) return <FolderIcon size={size} />;
  if (showDocumentStatus && isValidForUpload) {
    if (fileExtensionOf(fileName) === '') return <FolderIcon size={size} />;
    if (!status || status === 'PENDING' || status === 'PROCESSING') return <Spinner size={size} />;
    if (status === 'FAILED') return <AlertIcon size={size} />;
  }
  return <FileTypeIcon group={fileGroupOf(fileName)} />;
}

function FolderIcon({ size }: { size: number }) {
  return <Folder size={size} color="var(--color-file-folder)" strokeWidth={1.75} aria-hidden="true" />;
}
