import { ChevronDown, ChevronUp, Minus, PanelLeft, Plus, Search } from 'lucide-react';
import { Toolbar } from 'radix-ui';
import { useContext, useEffect, useState, useSyncExternalStore } from 'react';
import { createPortal } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { ToolButton, ToolSelect } from '#renderer/shared/components/controls/tool-button.tsx';
import { FindBar } from '../../find/find-bar.tsx';
import { listenToFindKeys } from '../../find-keys.ts';
import { PathLineEnd } from '../../path-line-end.ts';
import { ToolsMenu, type ToolsMenuProps } from '../menu/tools-menu.tsx';
import { PageField } from './page-field.tsx';
import styles from './pdf-toolbar.module.css';

const PERCENTS = [50, 75, 100, 125, 150, 200, 300, 400];

interface PdfToolbarProps extends ToolsMenuProps {
  showsThumbnails: boolean;
  onToggleThumbnails(): void;
}

/** The page on view, at the end of the path line; the tools appear beside it while the document is in use. */
export function PdfToolbar({ showsThumbnails, onToggleThumbnails, ...file }: PdfToolbarProps) {
  const { t } = useTranslation('viewers');
  const { view } = file;
  const { pageNumber, pagesCount, scale, scaleValue, matches } = useSyncExternalStore(
    view.subscribe,
    view.getState,
  );
  const [isFinding, setIsFinding] = useState(false);
  const lineEnd = useContext(PathLineEnd);

  useEffect(() => listenToFindKeys(view.container, () => setIsFinding(true)), [view]);

  const percentOf = (value: number) => ({ value: String(value), label: `${Math.round(value * 100)}%` });
  const zooms = [
    { value: 'auto', label: t('pdf.zoomAuto') },
    { value: 'page-actual', label: t('imageActualSize') },
    { value: 'page-fit', label: t('pdf.zoomPage') },
    { value: 'page-width', label: t('pdf.zoomWidth') },
    ...PERCENTS.map((percent) => percentOf(percent / 100)),
  ];
  // A size between the steps, set by the zoom buttons.
  const isListed = zooms.some(({ value }) => value === scaleValue);

  const line = (
    <div className={styles.line}>
      <Toolbar.Root className={styles.tools} aria-label={t('pdf.tools')}>
        <ToolButton
          label={t('pdf.pages')}
          icon={<PanelLeft size={16} />}
          aria-pressed={showsThumbnails}
          onClick={onToggleThumbnails}
        />
        <ToolButton
          label={t('pdf.find')}
          icon={<Search size={16} />}
          aria-pressed={isFinding}
          onClick={() => setIsFinding(!isFinding)}
        />
        <ToolButton label={t('imageZoomOut')} icon={<Minus size={16} />} onClick={() => view.zoom(-1)} />
        <ToolButton label={t('imageZoomIn')} icon={<Plus size={16} />} onClick={() => view.zoom(1)} />
        <ToolSelect
          ariaLabel={t('pdf.zoom')}
          className={styles.zoom}
          options={isListed ? zooms : [{ ...percentOf(scale), value: scaleValue }, ...zooms]}
          value={scaleValue}
          onChange={(value) => view.setScale(value)}
        />
        <ToolsMenu {...file} />
        <ToolButton
          label={t('pdf.previousPage')}
          icon={<ChevronUp size={16} />}
          disabled={pageNumber <= 1}
          onClick={() => view.turn(-1)}
        />
        <ToolButton
          label={t('pdf.nextPage')}
          icon={<ChevronDown size={16} />}
          disabled={pageNumber >= pagesCount}
          onClick={() => view.turn(1)}
        />
      </Toolbar.Root>
      <PageField pageNumber={pageNumber} pagesCount={pagesCount} onChange={(page) => view.goTo(page)} />
    </div>
  );
  return (
    <>
      {lineEnd ? createPortal(line, lineEnd) : line}
      {isFinding && <FindBar view={view} matches={matches} onClose={() => setIsFinding(false)} />}
    </>
  );
}
