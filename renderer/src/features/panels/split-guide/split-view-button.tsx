import { Columns2 } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { openPanelInPane, SPLIT_GUIDE_PANEL_ID } from '#renderer/features/panels/panels.ts';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';

export function SplitViewButton() {
  const { t } = useTranslation('content');
  const openSplitViewGuide = () =>
    openPanelInPane({ panel: { id: SPLIT_GUIDE_PANEL_ID, type: 'split-guide' }, targetPane: 'sub' });
  return (
    <IconButton
      label={t('mainContent.splitViewButton')}
      icon={<Columns2 size={16} />}
      onClick={openSplitViewGuide}
    />
  );
}
