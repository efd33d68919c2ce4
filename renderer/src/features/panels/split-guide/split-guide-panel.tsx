import i18next from 'i18next';
import { Columns2 } from 'lucide-react';
import type { PanelKind } from '../panel-kinds.ts';
import { SplitViewGuide } from './split-view-guide.tsx';

export const splitGuidePanelKind: PanelKind<'split-guide'> = {
  name: () => i18next.t('content:mainContent.splitViewGuideTab'),
  icon: () => <Columns2 size={16} aria-hidden="true" />,
  Content: SplitViewGuide,
  storedState: null,
  keeper: null,
};
