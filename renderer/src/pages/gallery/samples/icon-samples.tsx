/*
 * Shows the state icons, the document icons by file name and by status, and the thumbnails of
 * attached images. All the input is fixed, and the picture is drawn inline, so no image file has
 * to be loaded.
 */
import { AlertIcon } from '#renderer/shared/components/icons/alert-icon.tsx';
import { CheckIcon } from '#renderer/shared/components/icons/check-icon.tsx';
import { DocumentStatusIcon } from '#renderer/shared/components/icons/document-status-icon.tsx';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import { ImageAttachmentThumbnail } from '#renderer/shared/components/image-attachment-thumbnail.tsx';
import { Row } from '#renderer/shared/components/layout/flex.tsx';
import { Sample, Section } from './sample.tsx';

/**
 * One name for each extension to be shown. The names serve as React keys too, so each may occur
 * only once.
 */
const files = [
  '계약서.pdf',
  '공문.hwp',
  'Report.docx',
  'Budget.xlsx',
  'Pitch.pptx',
  'notes.txt',
  'index.html',
  'photo.png',
  'archive.zip',
];
/**
 * The encoding is needed because the SVG holds `#` in its colours, which would otherwise begin the
 * fragment of the URL and cut the picture short.
 */
const picture = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 3"><path fill="#9db7c9" d="M0 0h4v3H0z"/><path fill="#4d6b57" d="m0 3 1.4-1.6L2.5 2.4l.7-.6L4 2.6V3z"/><circle cx="3" cy=".8" r=".35" fill="#f6e7b0"/></svg>',
)}`;

/**
 * The first thumbnail has no status and is the only one given `onRemove`; the other two show an
 * upload under way and one that failed.
 */
export function IconSamples() {
  return (
    <Section title="Icons">
      <Sample name="states">
        <CheckIcon />
        <AlertIcon />
        <Spinner />
        <CheckIcon size={24} />
        <AlertIcon size={24} />
        <Spinner size={24} />
      </Sample>
      <Sample name="documents">
        <FileName name="Documents" isFolder />
        {files.map((name) => (
          <FileName key={name} name={name} />
        ))}
      </Sample>
      <Sample name="documents, states">
        <DocumentStatusIcon fileName="a.pdf" isFolder={false} isValidForUpload status="PROCESSING" />
        <DocumentStatusIcon fileName="a.pdf" isFolder={false} isValidForUpload status="FAILED" />
        <DocumentStatusIcon fileName="a.pdf" isFolder={false} isValidForUpload status="COMPLETED" />
      </Sample>
      <Sample name="attached image">
        <ImageAttachmentThumbnail
          image={{ id: '1', url: picture }}
          onImageClick={() => {}}
          onRemove={() => {}}
        />
        <ImageAttachmentThumbnail
          image={{ id: '2', url: picture, status: 'uploading' }}
          onImageClick={() => {}}
        />
        <ImageAttachmentThumbnail
          image={{ id: '3', url: picture, status: 'error' }}
          onImageClick={() => {}}
        />
      </Sample>
    </Section>
  );
}

/**
 * Puts the icon beside the name it was chosen for. A folder must be flagged, since a name such as
 * `Documents` has no extension to tell by.
 */
function FileName({ name, isFolder = false }: { name: string; isFolder?: boolean }) {
  return (
    <Row align="center" style={{ gap: 6 }}>
      <DocumentStatusIcon fileName={name} isFolder={isFolder} />
      {name}
    </Row>
  );
}
