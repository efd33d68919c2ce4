/*
 * Shows a dialog with what is known of a PDF file. It opens at once with the file name alone; an
 * effect then loads the reading code on demand, and its result replaces the state. Rows follow the
 * order of `PROPERTIES`, and fields without a value are left out.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Dialog } from '#renderer/shared/components/dialogs/dialog.tsx';
import { areaLog } from '#shared/log/area-log.ts';
import styles from './document-properties.module.css';
import { PROPERTIES, type Properties } from './properties.ts';

const log = areaLog('PdfDocumentViewer');

interface DocumentPropertiesProps {
  pdf: PDFDocumentProxy;
  fileName: string;
  onClose(): void;
}

/** The dialog with the properties of a PDF file. */
export function DocumentProperties({ pdf, fileName, onClose }: DocumentPropertiesProps) {
  const { t, i18n } = useTranslation('viewers');
  const [properties, setProperties] = useState<Properties>({ fileName });

  useEffect(() => {
    // Turned off by the cleanup, so that a slow reading for an earlier file or language can't
    // overwrite a newer one. A failed reading is only logged, and the file name stays.
    let isWanted = true;
    import('./read-properties.ts')
      .then(({ readProperties }) => readProperties(pdf, i18n.language))
      .then((read) => isWanted && setProperties({ fileName, ...read }))
      .catch((error) => log.warn('문서 속성 읽기 실패', error));
    return () => {
      isWanted = false;
    };
  }, [pdf, fileName, i18n.language]);

  return (
    <Dialog open onOpenChange={onClose} title={t('pdf.properties.title')}>
      <dl className={styles.properties}>
        {PROPERTIES.filter((field) => properties[field]).map((field) => (
          <div key={field}>
            <dt>{t(`pdf.properties.${field}`)}</dt>
            <dd>{properties[field]}</dd>
          </div>
        ))}
      </dl>
    </Dialog>
  );
}
