import i18next from 'i18next';
import { Globe } from 'lucide-react';
import type { PanelKind } from '#renderer/features/panels/panel-kinds.ts';
import { openPanel } from '#renderer/features/panels/panels.ts';
import { loadLater } from '#renderer/shared/load-later.tsx';
import { BROWSER_PANEL_ID } from './tabs/browser-tab-store.ts';
import { closeFrontTab } from './tabs/close-front-tab.ts';

declare module '#renderer/features/panels/panels.ts' {
  interface PanelStates {
    browser: object;
  }
}

export const browserPanelKind: PanelKind<'browser'> = {
  name: () => i18next.t('content:mainContent.browser.tabLabel'),
  icon: () => <Globe size={16} aria-hidden="true" />,
  Content: loadLater(async () => (await import('./panel/embedded-browser-panel.tsx')).EmbeddedBrowserPanel),
  // The web pages are gone after the window reloads, so there is nothing to restore.
  storedState: null,
  keeper: null,
  closeFront: closeFrontTab,
};

export function openBrowserPanel(): void {
  openPanel({ id: BROWSER_PANEL_ID, type: 'browser' });
}
