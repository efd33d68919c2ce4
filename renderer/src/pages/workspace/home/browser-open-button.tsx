/*
 * Offers a button that opens the browser panel, but only where the surrounding context lists a
 * content for that panel type.
 */
import { Globe } from 'lucide-react';
import { use } from 'react';
import { useTranslation } from 'react-i18next';
import { PanelContentsContext } from '#renderer/features/panels/panel-contents-context.ts';
import { BROWSER_PANEL_ID, openPanel } from '#renderer/features/panels/panels.ts';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';

/** Opens the browser panel, where there is one. */
export function BrowserOpenButton() {
  const { t } = useTranslation('content');
  if (!('browser' in use(PanelContentsContext))) return null;
  // The fixed id makes each click ask for the same panel, not for a new one.
  const open = () => openPanel({ id: BROWSER_PANEL_ID, type: 'browser' });
  return <IconButton label={t('mainContent.browser.openButton')} icon={<Globe size={16} />} onClick={open} />;
}
