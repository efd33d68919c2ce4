/*
 * Builds the menu from a flat list of items and dividers. What is checked or disabled comes from
 * the state of the view, and choosing such an item only calls the view, so the marks follow the
 * view and not a state of their own. File actions come from a hook, and the properties dialog is
 * drawn beside the menu.
 */
import { useState, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { ToolButton } from '#renderer/shared/components/controls/tool-button.tsx';
import type { MenuItem } from '#renderer/shared/components/menu/menu.tsx';
import { MoreMenu } from '#renderer/shared/components/menu/more-menu.tsx';
import { SCROLLINGS, SPREADS } from '../page-modes.ts';
import type { PdfView } from '../pdf-view.ts';
import { DocumentProperties } from './document-properties.tsx';
import { useFileTools } from './use-file-tools.ts';

export interface ToolsMenuProps {
  view: PdfView;
  fileName: string;
  /** Downloads the original file if the viewer shows a converted one. */
  onDownload?(): void;
}

/**
 * These names also end the translation keys, so a new tool needs a text under `pdf.cursor`.
 */
const CURSOR_TOOLS = ['select', 'hand'] as const;

/** The menu with tools that are rarely needed. */
export function ToolsMenu({ view, fileName, onDownload }: ToolsMenuProps) {
  const { t } = useTranslation('viewers');
  // Both functions are passed without their object, so they must work without `this`. React also
  // needs `getState` to return the same object as long as nothing has changed.
  const { scrolling, spread, cursorTool } = useSyncExternalStore(view.subscribe, view.getState);
  const { download, print, present } = useFileTools(view, fileName);
  // The dialog is mounted only while this is true, so each opening reads the properties anew.
  const [showsProperties, setShowsProperties] = useState(false);

  // Made anew on each render, but the number of the last page is asked for only when its item is
  // chosen.
  const items: MenuItem[] = [
    item(t('pdf.download'), onDownload ?? download),
    item(t('pdf.print'), print),
    item(t('pdf.present'), present),
    divider('pages'),
    item(t('pdf.firstPage'), () => view.goTo(1)),
    item(t('pdf.lastPage'), () => view.goTo(view.getState().pagesCount)),
    divider('rotation'),
    item(t('pdf.rotateRight'), () => view.rotate(90)),
    item(t('pdf.rotateLeft'), () => view.rotate(-90)),
    divider('cursor'),
    ...CURSOR_TOOLS.map((tool) => ({
      ...item(t(`pdf.cursor.${tool}`), () => view.setCursorTool(tool)),
      checked: tool === cursorTool,
    })),
    divider('scrolling'),
    ...SCROLLINGS.map((way) => ({
      ...item(t(`pdf.scrolling.${way}`), () => view.setScrolling(way)),
      checked: way === scrolling,
    })),
    divider('spreads'),
    ...SPREADS.map((pages) => ({
      ...item(t(`pdf.spread.${pages}`), () => view.setSpread(pages)),
      checked: pages === spread,
      // All pages stand side by side already.
      disabled: scrolling === 'horizontal',
    })),
    divider('properties'),
    item(t('pdf.properties.title'), () => setShowsProperties(true)),
  ];

  return (
    <>
      <MoreMenu Trigger={ToolButton} label={t('pdf.more')} items={items} />
      {showsProperties && (
        <DocumentProperties pdf={view.pdf} fileName={fileName} onClose={() => setShowsProperties(false)} />
      )}
    </>
  );
}

/**
 * The label is also the key, so two items with the same text would share one.
 */
function item(label: string, onSelect: () => void) {
  return { type: 'item' as const, key: label, label, onSelect };
}

/**
 * The key names the group of items that follows.
 */
function divider(key: string): MenuItem {
  return { type: 'divider', key };
}
