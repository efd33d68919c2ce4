import { PDFDateString, type PDFDocumentProxy } from 'pdfjs-dist';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Dialog } from '#renderer/shared/components/dialogs/dialog.tsx';
import styles from './document-properties.module.css';

interface DocumentPropertiesProps {
  pdf: PDFDocumentProxy;
  fileName: string;
  onClose(): void;
}

const FIELDS = [
  'fileName',
  'fileSize',
  'documentTitle',
  'author',
  'subject',
  'keywords',
  'created',
  'modified',
  'creator',
  'producer',
  'version',
  'pagesCount',
  'pageSize',
] as const;
type Properties = Partial<Record<(typeof FIELDS)[number], string>>;

/** What a PDF file says of itself, as far as it does. */
export function DocumentProperties({ pdf, fileName, onClose }: DocumentPropertiesProps) {
  const { t, i18n } = useTranslation('viewers');
  const [properties, setProperties] = useState<Properties>({ fileName });

  useEffect(() => {
    let isWanted = true;
    readProperties(pdf, i18n.language)
      .then((read) => isWanted && setProperties({ fileName, ...read }))
      .catch((error) => console.warn('[PdfDocumentViewer] 문서 속성 읽기 실패', error));
    return () => {
      isWanted = false;
    };
  }, [pdf, fileName, i18n.language]);

  return (
    <Dialog open onOpenChange={onClose} title={t('pdf.properties.title')}>
      <dl className={styles.properties}>
        {FIELDS.filter((field) => properties[field]).map((field) => (
          <div key={field}>
            <dt>{t(`pdf.properties.${field}`)}</dt>
            <dd>{properties[field]}</dd>
          </div>
        ))}
      </dl>
    </Dialog>
  );
}

/** What the library's own types leave out. */
interface Metadata {
  info: Record<string, string>;
  /** Absent where the file came whole. */
  contentLength?: number;
}

async function readProperties(pdf: PDFDocumentProxy, language: string): Promise<Properties> {
  const { info, contentLength } = (await pdf.getMetadata()) as unknown as Metadata;
  const date = (text = '') =>
    PDFDateString.toDateObject(text)?.toLocaleString(language, { dateStyle: 'long', timeStyle: 'short' });
  const millimetres = (points: number) => Math.round((points / 72) * 25.4);
  const page = await pdf.getPage(1);
  const { width, height } = page.getViewport({ scale: 1 });
  return {
    fileSize: formatSize(contentLength ?? (await pdf.getDownloadInfo()).length, language),
    documentTitle: info.Title,
    author: info.Author,
    subject: info.Subject,
    keywords: info.Keywords,
    created: date(info.CreationDate),
    modified: date(info.ModDate),
    creator: info.Creator,
    producer: info.Producer,
    version: info.PDFFormatVersion,
    pagesCount: pdf.numPages.toLocaleString(language),
    pageSize: `${millimetres(width)} × ${millimetres(height)} mm`,
  };
}

function formatSize(bytes: number, language: string): string {
  const isSmall = bytes < 1_000_000;
  const size = isSmall ? bytes / 1000 : bytes / 1_000_000;
  return size.toLocaleString(language, {
    style: 'unit',
    unit: isSmall ? 'kilobyte' : 'megabyte',
    maximumFractionDigits: 1,
  });
}
