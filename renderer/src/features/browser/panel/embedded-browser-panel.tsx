import { useAtomValue } from 'jotai';
import { useEffect } from 'react';
import { pageStore } from '#renderer/shared/page-store.ts';
import {
  activeBrowserTabAtom,
  browserMouseEventsAtom,
  browserTabsAtom,
  syncBrowserTabs,
} from '../tabs/browser-tab-store.ts';
import { BrowserToolbar } from './browser-toolbar.tsx';
import { ConfirmationBar } from './confirmation-bar.tsx';
import { DownloadBar } from './download-bar.tsx';
import styles from './embedded-browser-panel.module.css';
import { PageSlot } from './page-slot.tsx';
import { TabStrip } from './tab-strip.tsx';

interface EmbeddedBrowserPanelProps {
  /** False while the web page must not receive pointer events, for instance during a drag over it. */
  mouseEventsEnabled: boolean;
}

/** The browser without its web pages, which are placed over the empty `PageSlot` (see `startTabPages`). */
export function EmbeddedBrowserPanel({ mouseEventsEnabled }: EmbeddedBrowserPanelProps) {
  const tab = useAtomValue(activeBrowserTabAtom);
  const { length } = useAtomValue(browserTabsAtom);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever a tab was opened or closed.
  useEffect(syncBrowserTabs, [length]);
  useEffect(() => pageStore.set(browserMouseEventsAtom, mouseEventsEnabled), [mouseEventsEnabled]);

  return (
    <div data-ui="embedded-browser.panel" className={styles.panel}>
      <TabStrip />
      <BrowserToolbar key={tab?.id} tab={tab} />
      {tab?.confirmation && <ConfirmationBar key={tab.confirmation.callId} {...tab.confirmation} />}
      {tab?.download && !tab.confirmation && (
        <DownloadBar key={`download of ${tab.id}`} tabId={tab.id} download={tab.download} />
      )}
      <PageSlot tab={tab} />
    </div>
  );
}
