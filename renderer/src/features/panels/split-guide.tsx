import i18next from 'i18next';
import { Columns2 } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import type { PanelKind } from './panel-kinds.ts';
import { openPanelInPane, SPLIT_GUIDE_PANEL_ID } from './panels.ts';
import styles from './split-guide.module.css';

/** Holds a second pane open until something stands there. */
export const splitGuidePanelKind: PanelKind<'split-guide'> = {
  name: () => i18next.t('content:mainContent.splitViewGuideTab'),
  icon: () => <Columns2 size={16} aria-hidden="true" />,
  Content: SplitViewGuide,
  storedState: null,
  keeper: null,
};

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

function SplitViewGuide() {
  const { t } = useTranslation('content');
  return (
    <div className={styles.guide}>
      <Columns2 size={24} strokeWidth={1.5} aria-hidden="true" />
      <h2>{t('mainContent.splitViewGuideTitle')}</h2>
      <p>{t('mainContent.splitViewGuideDescription')}</p>
      <h3>{t('mainContent.splitViewGuideListTitle')}</h3>
      <ul>
        <li>{t('mainContent.splitViewGuideDragTip')}</li>
        <li>{t('mainContent.splitViewGuideContextTip')}</li>
        <li>{t('mainContent.splitViewGuideAutoCloseTip')}</li>
      </ul>
    </div>
  );
}
