import { useAtomValue } from 'jotai';
import { Plus } from 'lucide-react';
import { type KeyboardEvent, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { scrollByWheel } from '#renderer/features/panels/tabs/scroll-by-wheel.ts';
import { ScrollIndicator } from '#renderer/features/panels/tabs/scroll-indicator.tsx';
import { useActiveTabInView } from '#renderer/features/panels/tabs/use-active-tab-in-view.ts';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import {
  activeBrowserTabAtom,
  BROWSER_TAB_LIMIT,
  browserTabsAtom,
  openBrowserTab,
} from '../tabs/browser-tab-store.ts';
import { EmbeddedBrowserTab } from './embedded-browser-tab.tsx';
import styles from './tab-strip.module.css';

/** The tabs, and whether the agent is at work. A separate line for that would resize the page with every step. */
export function TabStrip() {
  const { t } = useTranslation('content', { keyPrefix: 'mainContent.browser' });
  const stripRef = useRef<HTMLDivElement>(null);
  const tabs = useAtomValue(browserTabsAtom);
  const active = useAtomValue(activeBrowserTabAtom);
  const isFull = tabs.length >= BROWSER_TAB_LIMIT;
  useActiveTabInView(stripRef, active?.id);
  return (
    <div className={styles.tabs}>
      <div className={styles.frame}>
        <div
          ref={stripRef}
          role="tablist"
          data-ui="embedded-browser.tabs"
          className={styles.strip}
          onKeyDown={activateByKey}
          onWheel={scrollByWheel}
        >
          {tabs.map((tab) => (
            <EmbeddedBrowserTab key={tab.id} tab={tab} active={tab === active} />
          ))}
        </div>
        <ScrollIndicator stripRef={stripRef} />
      </div>
      <IconButton
        data-ui="embedded-browser.new-tab"
        label={isFull ? t('tabsFull', { count: tabs.length }) : t('newTab')}
        icon={<Plus size={16} />}
        disabled={isFull}
        onClick={() => openBrowserTab(null, true)}
      />
      {active?.agentActing && (
        <span role="status" data-ui="embedded-browser.acting" className={styles.acting}>
          <i className={styles.dot} />
          <span>{t('agentActing')}</span>
        </span>
      )}
    </div>
  );
}

/** Moves through the tabs with the arrow keys. */
function activateByKey({ key, currentTarget }: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowLeft: -1, ArrowRight: 1 }[key];
  const tabs = [...currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')];
  const next = step && tabs[tabs.indexOf(document.activeElement as HTMLElement) + step];
  if (!next) return;
  next.focus();
  next.click();
}
