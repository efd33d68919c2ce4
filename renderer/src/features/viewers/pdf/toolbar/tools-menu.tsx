import { useTranslation } from 'react-i18next';
import { ToolButton } from '#renderer/shared/components/controls/tool-button.tsx';
import type { MenuItem } from '#renderer/shared/components/menu/menu.tsx';
import { MoreMenu } from '#renderer/shared/components/menu/more-menu.tsx';
import type { PdfView } from '../pdf-view.ts';
import { printPdf } from '../print-pdf.ts';

interface ToolsMenuProps {
  view: PdfView;
  renderUrl: string;
}

/** What is wanted now and then. */
export function ToolsMenu({ view, renderUrl }: ToolsMenuProps) {
  const { t } = useTranslation('viewers');
  const item = (label: string, onSelect: () => void): MenuItem => ({
    type: 'item',
    key: label,
    label,
    onSelect,
  });
  const items: MenuItem[] = [
    item(t('pdf.download'), () => void window.torvan.app.downloadUrl(renderUrl)),
    item(t('pdf.print'), () => void printPdf(view.pdf).catch(reportFailure)),
    item(t('pdf.present'), () => void view.present().catch(reportFailure)),
    { type: 'divider', key: 'pages' },
    item(t('pdf.firstPage'), () => view.goTo(1)),
    item(t('pdf.lastPage'), () => view.goTo(view.getState().pagesCount)),
    { type: 'divider', key: 'rotation' },
    item(t('pdf.rotateRight'), () => view.rotate(90)),
    item(t('pdf.rotateLeft'), () => view.rotate(-90)),
  ];

  return <MoreMenu Trigger={ToolButton} label={t('pdf.more')} items={items} />;
}

function reportFailure(error: unknown): void {
  console.warn('[PdfDocumentViewer] 도구 실행 실패', error);
}
