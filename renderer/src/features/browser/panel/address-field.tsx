import { type FormEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { BrowserTab } from '../tabs/browser-tab-store.ts';
import { focusBrowserPage, navigateBrowserTab } from '../tabs/tab-pages.ts';
import styles from './address-field.module.css';

/** Shows the address of the page, and replaces an unsent input when the page changes. */
export function AddressField({ tab }: { tab: BrowserTab | null }) {
  const { t } = useTranslation(['content', 'viewers']);
  const url = tab?.url ?? '';
  const [shownUrl, setShownUrl] = useState(url);
  const [typed, setTyped] = useState(url);
  const [isInvalid, setIsInvalid] = useState(false);
  const fieldRef = useRef<HTMLInputElement>(null);
  const isUnused = tab?.conversationId === null && !url;
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the tab becomes active.
  useEffect(() => {
    // Keeps the focus on the tabs while the user moves through them with the arrow keys.
    const isTabFocused = document.activeElement?.matches('[role="tab"]:focus-visible');
    if (isUnused && !isTabFocused) fieldRef.current?.focus();
  }, []);
  useEffect(
    () => window.torvan.embeddedBrowser.setListener('leftByKeys', () => fieldRef.current?.focus()),
    [],
  );
  if (url !== shownUrl) {
    setShownUrl(url);
    setTyped(url);
  }
  const type = (text: string) => {
    setTyped(text);
    setIsInvalid(false);
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!tab || !typed.trim()) return;
    const isAddress = navigateBrowserTab(tab.id, typed);
    setIsInvalid(!isAddress);
    if (isAddress) focusBrowserPage(tab.id);
  };
  const label = t('mainContent.browser.addressPlaceholder');
  return (
    <form className={styles.address} onSubmit={submit}>
      <input
        ref={fieldRef}
        className={styles.input}
        data-ui="embedded-browser.address"
        aria-label={label}
        placeholder={label}
        aria-invalid={isInvalid}
        spellCheck={false}
        value={typed}
        onChange={(event) => type(event.target.value)}
        onFocus={(event) => event.target.select()}
      />
      {isInvalid && (
        <span role="alert" className={styles.invalid}>
          {t('viewers:invalidLink')}
        </span>
      )}
    </form>
  );
}
