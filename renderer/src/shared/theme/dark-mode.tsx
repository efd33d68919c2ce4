import { useLayoutEffect, useSyncExternalStore } from 'react';

const STORAGE_KEY = 'dark-mode-enabled';

// The menu toggles the focused window, which people may see and use before the page is drawn.
window.addEventListener('toggle-dark-mode', () => {
  localStorage.setItem(STORAGE_KEY, String(!readDarkMode()));
  // By itself this event only reaches the other windows.
  window.dispatchEvent(new StorageEvent('storage', { key: STORAGE_KEY }));
});

/** Keeps the page in the chosen theme, which all windows share. Stands once in every page. */
export function DarkModeOverlay() {
  const isDark = useSyncExternalStore(followStorage, readDarkMode);

  useLayoutEffect(() => {
    document.documentElement.classList.toggle('dark-mode', isDark);
  }, [isDark]);

  return <div id="dark-mode-overlay" className={isDark ? 'active' : undefined} hidden />;
}

function followStorage(follow: () => void): () => void {
  window.addEventListener('storage', follow);
  return () => window.removeEventListener('storage', follow);
}

function readDarkMode(): boolean {
  return localStorage.getItem(STORAGE_KEY) === 'true';
}
