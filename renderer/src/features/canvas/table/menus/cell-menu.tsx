/*
 * Places a small button at the selected cells and, while it is open, a floating bar with tools for
 * merging, splitting, aligning, bordering and colouring them. `CellMenu` decides whether the menu
 * is open by comparing a remembered selection with the current one, and `CellTools` holds the
 * tools and closes itself through `onClose`. What the tools show and allow comes from the measured
 * `cell`, while their clicks run commands on the editor, which work on its own selection.
 */
import type { Editor } from '@tiptap/core';
import { mergeCells, splitCell } from '@tiptap/pm/tables';
import {
  ChevronDown,
  Grid2x2,
  TableCellsMerge,
  TableCellsSplit,
  TextAlignCenter,
  TextAlignEnd,
  TextAlignStart,
} from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { useDismissableLayer } from '#renderer/shared/layers/use-dismissable-layer.ts';
import { cycleCellAlign } from '../commands/format-cells.ts';
import { runAsStep } from '../commands/run-as-step.ts';
import { clamp } from '../measures/table-geometry.ts';
import type { TableMenuAnchors } from '../measures/table-menu-anchors.ts';
import { BorderPalette } from './border-palette.tsx';
import { CellBackground } from './cell-background.tsx';
import { FloatingBar } from './floating-bar.tsx';
import styles from './table-menus.module.css';

const GAP = 8;
/**
 * Used only to calculate positions, so they hold as long as `styles.cellButton` gives the button
 * this size. With `anchorX` 400 the button spans 392 to 408, and a menu 180 wide begins at 228, so
 * that both end at 408. With `anchorY` 50 the menu begins at 50 + 20 + 8 = 78.
 */
const BUTTON = { width: 16, height: 20 };

const alignIcons = { left: TextAlignStart, center: TextAlignCenter, right: TextAlignEnd };

interface Props {
  editor: Editor;
  anchors: TableMenuAnchors;
}

/**
 * A small button on the right border of the selected cells, and its menu, which closes when other cells are selected.
 * The button fits between the texts on both sides, so that narrow cells can still be read and clicked.
 */
export function CellMenu({ editor, anchors: { cell, viewport } }: Props) {
  const { t } = useTranslation();
  // Holds the selection for which the menu was opened, not a plain flag. When `cell.selection`
  // changes, the comparison below fails and the menu closes without an effect.
  const [openFor, setOpenFor] = useState<string | null>(null);
  const triggerRef = useRef<HTMLButtonElement>(null);
  const isOpen = openFor === cell.selection;
  const close = () => setOpenFor(null);
  return (
    <>
      <IconButton
        ref={triggerRef}
        label={t('canvas.table.cellMenu')}
        icon={<ChevronDown size={12} />}
        aria-expanded={isOpen}
        className={styles.cellButton}
        style={{
          left: clamp(cell.anchorX - BUTTON.width / 2, viewport.left, viewport.right - BUTTON.width),
          top: clamp(cell.anchorY, viewport.top, viewport.bottom - BUTTON.height),
        }}
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => setOpenFor(isOpen ? null : cell.selection)}
      />
      {isOpen && (
        <FloatingBar
          viewport={viewport}
          place={({ width }) => ({
            left: cell.anchorX + BUTTON.width / 2 - width,
            top: cell.anchorY + BUTTON.height + GAP,
          })}
        >
          <CellTools editor={editor} cell={cell} triggerRef={triggerRef} onClose={close} />
        </FloatingBar>
      )}
    </>
  );
}

interface CellToolsProps {
  editor: Editor;
  cell: TableMenuAnchors['cell'];
  /**
   * The button that opened the menu, which lies outside the element of the tools.
   */
  triggerRef: React.RefObject<HTMLButtonElement | null>;
  onClose(): void;
}

function CellTools({ editor, cell, triggerRef, onClose }: CellToolsProps) {
  const { t } = useTranslation();
  const ref = useRef<HTMLDivElement>(null);
  // Belongs to the tools and not to `CellMenu`, so the palette is closed again whenever the menu
  // is opened anew.
  const [isPaletteOpen, setIsPaletteOpen] = useState(false);
  // The trigger counts as inside. Otherwise a press on it could dismiss the menu first, and the
  // click that follows would open it again.
  useDismissableLayer({ open: true, layerRef: ref, additionalInsideRefs: [triggerRef], onDismiss: onClose });
  // Cells without an alignment show the icon for left.
  const AlignIcon = alignIcons[cell.align ?? 'left'];
  return (
    <div ref={ref} className={styles.tools}>
      <IconButton
        label={t('canvas.table.mergeCells')}
        icon={<TableCellsMerge size={14} />}
        disabled={!cell.canMerge}
        onClick={() => runAsStep(editor, mergeCells)}
      />
      <IconButton
        label={t('canvas.table.splitCell')}
        icon={<TableCellsSplit size={14} />}
        disabled={!cell.canSplit}
        onClick={() => runAsStep(editor, splitCell)}
      />
      <hr />
      <IconButton
        label={t('canvas.table.alignCell')}
        icon={<AlignIcon size={14} />}
        onClick={() => cycleCellAlign(editor)}
      />
      <IconButton
        label={t('canvas.table.borderCell')}
        icon={<Grid2x2 size={14} />}
        aria-expanded={isPaletteOpen}
        onClick={() => setIsPaletteOpen(!isPaletteOpen)}
      />
      <CellBackground editor={editor} color={cell.backgroundColor} />
      {isPaletteOpen && (
        <BorderPalette editor={editor} active={cell.activeBorders} onChosen={() => setIsPaletteOpen(false)} />
      )}
    </div>
  );
}
