/*
 * Offers the export of a canvas as PDF, DOCX or Markdown in a menu below a toolbar button.
 * Choosing a format starts `run`, which saves the canvas, hands the saved version to
 * `exportCanvas` and reports progress and result as toasts. While it runs, the button is disabled
 * and shows a spinner, which prevents a second export from this menu.
 */
import { Download, FileCode, FileText, FileType } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { ToolButton } from '#renderer/shared/components/controls/tool-button.tsx';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import { Menu } from '#renderer/shared/components/menu/menu.tsx';
import { openCanvases } from '../open-canvases.ts';
import { exportCanvas } from '../service/canvas-api.ts';
import type { CanvasViewState } from '../service/contract.ts';
import styles from './editor-toolbar.module.css';

/**
 * `kind` goes to `exportCanvas`, and `name` is the middle of the text keys: `Pdf` gives
 * `canvas.exportPdfLoading`, `canvas.exportPdfSuccess` and so on.
 */
const canvasExportFormats = [
  { kind: 'pdf', name: 'Pdf', Icon: FileText },
  { kind: 'docx', name: 'Docx', Icon: FileType },
  { kind: 'md', name: 'Md', Icon: FileCode },
] as const;

type Format = (typeof canvasExportFormats)[number];

export function CanvasExportMenu({ view }: { view: CanvasViewState }) {
  const { t } = useTranslation();
  const triggerRef = useRef<HTMLButtonElement>(null);
  // Also tells whether the menu is open: null means closed. The rectangle is taken at the click.
  const [anchor, setAnchor] = useState<DOMRect | null>(null);
  const [isRunning, setIsRunning] = useState(false);
  const { canvasId, conversationId, title } = view;

  /** Saves the canvas first, and exports that version even if the user goes on typing. */
  const run = async ({ kind, name }: Format) => {
    setIsRunning(true);
    try {
      const saved = await openCanvases()?.saveCanvasWithCanonicalContent({ canvasId, forExport: true });
      // Also true if `openCanvases()` gives nothing. Without a saved version there is nothing
      // definite to export.
      if (!saved?.ok) {
        toast.error(t('canvas.saveFailed'));
        return;
      }
      const id = toast.loading(t(`canvas.export${name}Loading`));
      const address = { conversationId, canvasId };
      // The callback removes the loading message early, once the download has begun, because the
      // user may then spend any time in the save dialog. An empty title becomes `canvas`.
      const end = await exportCanvas(address, kind, title || 'canvas', saved.version, () =>
        toast.dismiss(id),
      );
      // Covers an export that ends before its download begins, when the callback hasn't run. A
      // second dismissal of the same toast does no harm.
      toast.dismiss(id);
      if (end === 'completed') toast.success(t(`canvas.export${name}Success`));
      // A cancelled download gets no message, since the user ended it.
      if (end === 'interrupted' || end === 'diskFull') toast.error(t(`canvas.export${name}Failed`));
    } finally {
      // Runs after the early return and after an error too, so the button can't stay disabled.
      setIsRunning(false);
    }
  };

  return (
    <>
      <ToolButton
        ref={triggerRef}
        label={t('canvas.exportMenu')}
        icon={isRunning ? <Spinner size={16} /> : <Download size={16} />}
        aria-haspopup="menu"
        aria-expanded={anchor !== null}
        data-ui="canvas-export-menu.trigger"
        disabled={isRunning || view.saveStatus === 'streaming'}
        onClick={() => setAnchor(anchor ? null : (triggerRef.current?.getBoundingClientRect() ?? null))}
      />
      <Menu
        open={anchor !== null}
        onClose={() => setAnchor(null)}
        anchor={anchor ?? { x: 0, y: 0 }}
        triggerRef={triggerRef}
        label={t('canvas.exportMenu')}
        items={canvasExportFormats.map((format) => ({
          type: 'item',
          key: format.kind,
          label: (
            <span className={styles.exportItem}>
              <format.Icon size={16} aria-hidden="true" />
              {t(`canvas.export${format.name}`)}
            </span>
          ),
          onSelect: () => void run(format),
        }))}
      />
    </>
  );
}
