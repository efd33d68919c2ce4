import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { Menu, type MenuItem, type MenuProps } from '#renderer/shared/components/menu/menu.tsx';
import { panelKindOf } from '../panel-kinds.ts';
import {
  isSplitViewAtom,
  mainPanelIdsAtom,
  movePanelToPane,
  type PaneId,
  type Panel,
  panelMapAtom,
  splitMainPaneWithPanel,
  subPanelIdsAtom,
} from '../panels.ts';
import { closePanelsSafely } from '../saving.ts';

interface PanelTabMenuProps extends Omit<MenuProps, 'items'> {
  pane: PaneId;
  panel: Panel;
}

export function PanelTabMenu({ pane, panel, ...menu }: PanelTabMenuProps) {
  return <Menu {...menu} items={usePanelTabMenuItems(pane, panel)} />;
}

const noItems: readonly MenuItem[] = [];
const useNoItems = () => noItems;

function usePanelTabMenuItems(pane: PaneId, panel: Panel): MenuItem[] {
  const { t } = useTranslation('menu');
  const isSplit = useAtomValue(isSplitViewAtom);
  const panelIds = useAtomValue(pane === 'main' ? mainPanelIdsAtom : subPanelIdsAtom);
  const allPanelIds = [...useAtomValue(panelMapAtom).keys()];
  const useItemsOfKind = panelKindOf(panel)?.useMenuItems ?? useNoItems;
  const itemsOfKind = useItemsOfKind(panel);
  const others = panelIds.filter((id) => id !== panel.id);

  const close = (key: string, label: string, ids: readonly string[]): MenuItem => ({
    type: 'item',
    key,
    label,
    disabled: ids.length === 0,
    onSelect: () => void closePanelsSafely(ids),
  });
  const moveTo = (targetPane: PaneId, key: string, label: string): MenuItem => ({
    type: 'item',
    key,
    label,
    hidden: !isSplit,
    disabled: pane === targetPane,
    onSelect: () => movePanelToPane({ panelId: panel.id, targetPane }),
  });

  const closeItem = close('close', t('contextMenu.close'), [panel.id]);
  if (panel.type === 'split-guide') return [closeItem];
  return [
    closeItem,
    close('close-others', t('contextMenu.closeOthers'), others),
    close('close-all', t('contextMenu.closeAll'), allPanelIds),
    { type: 'divider', key: 'tab-divider-layout-start' },
    moveTo('main', 'move-to-left-panel', t('contextMenu.moveToLeftPanel')),
    moveTo('sub', 'move-to-right-panel', t('contextMenu.moveToRightPanel')),
    {
      type: 'item',
      key: 'split-right',
      label: t('contextMenu.splitRight'),
      hidden: isSplit,
      disabled: others.length === 0,
      onSelect: () => splitMainPaneWithPanel(panel),
    },
    { type: 'divider', key: 'tab-divider-file-start' },
    ...itemsOfKind,
  ];
}
