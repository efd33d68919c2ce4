/*
 * Lays out the canvas toolbar as two strips that scroll separately: one for formatting, and one
 * for undo, versions, copying, search, export, zoom and the save state. The second is anchored at
 * its end, so that the save state stays visible when space is short. `useToolbarState` supplies
 * what the formatting buttons show and whether undo and redo are possible. Undo, redo and search
 * act on mouse down, while copying and zooming act on click.
 */
import { Copy, Redo2, Search, Undo2, ZoomIn, ZoomOut } from 'lucide-react';
import { Toolbar } from 'radix-ui';
import { useTranslation } from 'react-i18next';
import { ToolButton } from '#renderer/shared/components/controls/tool-button.tsx';
import type { CanvasZoom } from '../page/use-canvas-zoom.ts';
import type { CanvasViewState } from '../service/contract.ts';
import { VersionHistoryButton } from '../versions/version-history.tsx';
import { CanvasExportMenu } from './canvas-export-menu.tsx';
import { copyCanvasContent } from './copy-canvas-content.ts';
import { DragScrollStrip } from './drag-scroll-strip.tsx';
import styles from './editor-toolbar.module.css';
import { FormattingToolbar } from './formatting-toolbar.tsx';
import { SaveIndicator } from './save-indicator.tsx';
import { ToolbarButton } from './toolbar-button.tsx';
import { useToolbarState } from './use-toolbar-state.ts';

interface Props {
  /**
   * Supplies the editor for the commands, and is handed on whole to the history, export and save
   * controls.
   */
  view: CanvasViewState;
  /**
   * The zoom is kept by the caller. The toolbar shows its percentage, which is also the button
   * that resets it, and disables the buttons at its limits.
   */
  zoom: CanvasZoom;
  onOpenFind(): void;
}

export function EditorToolbar({ view, zoom, onOpenFind }: Props) {
  // Keys without a prefix come from `common`, the first namespace, and those with `menu:` from the
  // second.
  const { t } = useTranslation(['common', 'menu']);
  const { editor } = view;
  // Read once here and passed down, so both strips show the same state of the editor.
  const state = useToolbarState(editor);
  return (
    <Toolbar.Root className={styles.toolbar} aria-label={t('canvas.sectionTitle')}>
      <DragScrollStrip contentClassName={styles.tools}>
        <FormattingToolbar editor={editor} state={state} />
      </DragScrollStrip>
      <DragScrollStrip anchor="end" className={styles.ofDocument} contentClassName={styles.tools}>
        <ToolbarButton
          icon={<Undo2 size={16} />}
          tooltip={t('menu:undo')}
          disabled={!state.canUndo}
          onMouseDown={() => editor.commands.undo()}
        />
        <ToolbarButton
          icon={<Redo2 size={16} />}
          tooltip={t('menu:redo')}
          disabled={!state.canRedo}
          onMouseDown={() => editor.commands.redo()}
        />
        <VersionHistoryButton view={view} />
        <hr />
        <ToolButton
          label={t('canvas.copyContent')}
          icon={<Copy size={16} />}
          onClick={() => void copyCanvasContent(editor)}
        />
        <ToolbarButton
          icon={<Search size={16} />}
          tooltip={t('canvas.find.button')}
          onMouseDown={onOpenFind}
        />
        <CanvasExportMenu view={view} />
        <hr />
        <ToolButton
          label={t('menu:zoomOut')}
          icon={<ZoomOut size={16} />}
          disabled={!zoom.canZoomOut}
          onClick={zoom.zoomOut}
        />
        <ToolButton
          label={t('menu:resetZoom')}
          icon={`${zoom.zoomPercent}%`}
          className={styles.zoom}
          onClick={zoom.resetZoom}
        />
        <ToolButton
          label={t('menu:zoomIn')}
          icon={<ZoomIn size={16} />}
          disabled={!zoom.canZoomIn}
          onClick={zoom.zoomIn}
        />
        <hr />
        <SaveIndicator view={view} />
      </DragScrollStrip>
    </Toolbar.Root>
  );
}
