import { Check, Plus, Search, X } from 'lucide-react';
import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { typingArea } from '#renderer/shared/layers/typing-area.ts';
import { useDismissableLayer } from '#renderer/shared/layers/use-dismissable-layer.ts';
import type { AllowedApp, InstalledApp } from '#shared/computer-use/apps.ts';
import { searchForm } from '#shared/documents/names.ts';
import { AppIcon, useAppIcons } from './app-icons.tsx';
import styles from './app-picker.module.css';

const appPickerMaxItems = 60;

interface AppPickerProps {
  addedIds: readonly string[];
  onAdd(app: AllowedApp): void;
  onClose(): void;
}

/** Searches the applications of this computer. Stays open after one was added, so that several can be. */
export function AppPicker({ addedIds, onAdd, onClose }: AppPickerProps) {
  const { t } = useTranslation('computerUse', { keyPrefix: 'settings.allowList' });
  const apps = useInstalledApps();
  const [query, setQuery] = useState('');
  const rootRef = useRef<HTMLDivElement>(null);
  // Escape closes only the picker, not the settings. A click elsewhere in the settings leaves it open.
  useDismissableLayer({
    open: true,
    layerRef: rootRef,
    ignoreSelectors: ['[role="dialog"]'],
    onDismiss: onClose,
  });

  const sought = searchForm(query.trim());
  const matches = (typeof apps === 'string' ? [] : apps)
    .filter(({ id, name }) => [name, id].some((text) => searchForm(text).includes(sought)))
    .slice(0, appPickerMaxItems);
  const icons = useAppIcons(matches.map(({ path }) => path));
  const rowsOf = (isRunning: boolean) =>
    matches
      .filter(({ running }) => running === isRunning)
      .map((app) => (
        <AppRow
          key={app.id}
          app={app}
          icon={icons.get(app.path)}
          isAdded={addedIds.includes(app.id)}
          onAdd={() => onAdd({ id: app.id, name: app.name, path: app.path })}
        />
      ));
  return (
    <div {...typingArea} ref={rootRef} className={styles.picker} data-ui="computer-use-app-picker.root">
      <div className={styles.search}>
        <Search size={16} aria-hidden="true" />
        <input
          // biome-ignore lint/a11y/noAutofocus: the picker was opened to look for something.
          autoFocus
          aria-label={t('search')}
          placeholder={t('search')}
          spellCheck={false}
          value={query}
          data-ui="computer-use-app-picker.search"
          onChange={({ target }) => setQuery(target.value)}
        />
        <IconButton
          label={t('close')}
          icon={<X size={16} aria-hidden="true" />}
          data-ui="computer-use-app-picker.close-button"
          onClick={onClose}
        />
      </div>
      <div className={styles.list} data-ui="computer-use-app-picker.list">
        {apps === 'loading' && <AppPickerStatusItem>{t('loading')}</AppPickerStatusItem>}
        {apps === 'failed' && <AppPickerStatusItem>{t('loadFailed')}</AppPickerStatusItem>}
        {typeof apps !== 'string' && matches.length === 0 && (
          <AppPickerStatusItem>{t('noMatch')}</AppPickerStatusItem>
        )}
        <AppRows label={t('running')}>{rowsOf(true)}</AppRows>
        <AppRows label={t('installed')}>{rowsOf(false)}</AppRows>
      </div>
      <p className={styles.help}>{t('help')}</p>
    </div>
  );
}

function useInstalledApps(): readonly InstalledApp[] | 'loading' | 'failed' {
  const [apps, setApps] = useState<readonly InstalledApp[] | 'loading' | 'failed'>('loading');
  useEffect(() => {
    void window.torvan.computerUse
      .listInstalledApps()
      .then((answer) => setApps(answer.ok ? answer.data : 'failed'));
  }, []);
  return apps;
}

function AppPickerStatusItem({ children }: { children: ReactNode }) {
  return (
    <p role="status" className={styles.status} data-ui="computer-use-app-picker.status">
      {children}
    </p>
  );
}

function AppRows({ label, children }: { label: string; children: readonly ReactNode[] }) {
  const labelId = useId();
  if (children.length === 0) return null;
  return (
    <>
      <SectionLabel id={labelId}>{label}</SectionLabel>
      <ul aria-labelledby={labelId}>{children}</ul>
    </>
  );
}

function SectionLabel({ id, children }: { id: string; children: ReactNode }) {
  return (
    <p id={id} className={styles.label}>
      {children}
    </p>
  );
}

interface AppRowProps {
  app: InstalledApp;
  icon: string | null | undefined;
  isAdded: boolean;
  onAdd(): void;
}

function AppRow({ app: { id, name, path, blockReason }, icon, isAdded, onAdd }: AppRowProps) {
  const { t } = useTranslation('computerUse', { keyPrefix: 'settings' });
  return (
    <li>
      <button
        type="button"
        title={path || id}
        disabled={isAdded || blockReason !== null}
        className={blockReason ? `${styles.row} ${styles.blocked}` : styles.row}
        data-ui="computer-use-app-picker.item"
        onClick={onAdd}
      >
        <AppIcon src={icon} />
        <span className={styles.name}>
          {name}
          {blockReason && <small>{t(`blocked.${blockReason}`)}</small>}
        </span>
        {isAdded && (
          <span className={styles.added}>
            <Check size={14} aria-hidden="true" />
            {t('allowList.added')}
          </span>
        )}
        {!isAdded && !blockReason && <Plus size={16} aria-hidden="true" />}
      </button>
    </li>
  );
}
