import { Globe } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { panelKindOf } from '#renderer/features/panels/panel-kinds.ts';
import { openPanel } from '#renderer/features/panels/panels.ts';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';

declare module '#renderer/features/panels/panels.ts' {
  interface PanelStates {
    browser: object;
  }
}

/** Opens the browser panel, where there is one. */
export function BrowserOpenButton() {
  const { t } = useTranslation('content');
  if (!panelKindOf({ type: 'browser' })) return null;
  const open = () => openPanel({ id: 'browser', type: 'browser' });
  return <IconButton label={t('mainContent.browser.openButton')} icon={<Globe size={16} />} onClick={open} />;
}
