/*
 * Offers printing, downloading and presenting as functions that give their caller no promise to
 * wait for. Failures are logged and told in a toast. Printing also has a toast for its progress,
 * with a button that aborts it through a signal.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { areaLog } from '#shared/log/area-log.ts';
import type { PdfView } from '../pdf-view.ts';
import { printPdf } from './print-pdf.ts';

const log = areaLog('PdfDocumentViewer');

/** Actions for the whole file. Each shows its own progress and errors. */
export function useFileTools(view: PdfView, fileName: string) {
  const { t } = useTranslation(['viewers', 'common']);

  // Takes the message first and the error later, so that the result can be handed straight to
  // `catch`.
  const report = (message: string) => (error: unknown) => {
    log.warn('도구 실행 실패', error);
    toast.error(message);
  };

  const print = async () => {
    const giveUp = new AbortController();
    // One id for each run: the message for a page replaces the one before, and two runs don't
    // share a toast.
    const id = `pdf-print:${crypto.randomUUID()}`;
    const total = view.pdf.numPages;
    const action = { label: t('common:cancel'), onClick: () => giveUp.abort() };
    const onPage = (page: number) => toast.loading(t('pdf.printing', { page, total }), { id, action });
    try {
      await printPdf(view.pdf, { signal: giveUp.signal, onPage });
    } catch (error) {
      // Giving up also ends here as an error, but the user chose it and needn't be told.
      if (!giveUp.signal.aborted) report(t('pdf.printFailed'))(error);
    } finally {
      toast.dismiss(id);
    }
  };

  return {
    print: () => void print(),
    download: () => void savePdf(view.pdf, fileName).catch(report(t('artifactDownloadFailed'))),
    present: () => void view.present().catch(report(t('displayFailed'))),
  };
}

/** Downloads the file that is shown, named after its document. */
async function savePdf(pdf: PDFDocumentProxy, fileName: string): Promise<void> {
  const copy = new Blob([(await pdf.getData()) as BlobPart], { type: 'application/pdf' });
  const address = URL.createObjectURL(copy);
  const link = document.createElement('a');
  link.href = address;
  // Only the last extension is replaced: `plan.v2.docx` becomes `plan.v2.pdf`. A name without one
  // just gains `.pdf`.
  link.download = `${fileName.replace(/\.[^.]+$/, '')}.pdf`;
  link.click();
  URL.revokeObjectURL(address);
}
