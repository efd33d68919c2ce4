import {
  ArrowDownToLine,
  ArrowUpToLine,
  Download,
  Ellipsis,
  type LucideIcon,
  Presentation,
  Printer,
  RotateCcw,
  RotateCw,
} from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ToolButton } from '#renderer/shared/components/controls/tool-button.tsx';
import { Popover } from '#renderer/shared/components/popover/popover.tsx';
import type { PdfView } from '../pdf-view.ts';
import { printPdf } from '../print-pdf.ts';
import styles from './tools-menu.module.css';

interface ToolsMenuProps {
  view: PdfView;
  renderUrl: string;
}

/** What is wanted now and then. */
export function ToolsMenu({ view, renderUrl }: ToolsMenuProps) {
  const { t } = useTranslation('viewers');
  const [isOpen, setIsOpen] = useState(false);
  const triggerRef = useRef<HTMLButtonElement>(null);

  const tools: [string, LucideIcon, () => void][] = [
    [t('pdf.download'), Download, () => void window.torvan.app.downloadUrl(renderUrl)],
    [t('pdf.print'), Printer, () => void printPdf(view.pdf).catch(reportFailure)],
    [t('pdf.present'), Presentation, () => void view.present().catch(reportFailure)],
    [t('pdf.firstPage'), ArrowUpToLine, () => view.goTo(1)],
    [t('pdf.lastPage'), ArrowDownToLine, () => view.goTo(view.getState().pagesCount)],
    [t('pdf.rotateRight'), RotateCw, () => view.rotate(90)],
    [t('pdf.rotateLeft'), RotateCcw, () => view.rotate(-90)],
  ];

  return (
    <>
      <ToolButton
        ref={triggerRef}
        label={t('pdf.more')}
        icon={<Ellipsis size={16} />}
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      />
      <Popover open={isOpen} onClose={() => setIsOpen(false)} triggerRef={triggerRef} label={t('pdf.more')}>
        {tools.map(([name, Icon, act]) => (
          <button
            key={name}
            type="button"
            className={styles.tool}
            onClick={() => {
              setIsOpen(false);
              act();
            }}
          >
            <Icon size={16} aria-hidden="true" />
            {name}
          </button>
        ))}
      </Popover>
    </>
  );
}

function reportFailure(error: unknown): void {
  console.warn('[PdfDocumentViewer] 도구 실행 실패', error);
}
