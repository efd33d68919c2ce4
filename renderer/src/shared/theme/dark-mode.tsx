import { useEffect, useLayoutEffect, useState } from 'react';

const STORAGE_KEY = 'dark-mode-enabled';

/**
 * Keeps the page in the chosen theme: the menu toggles the focused window, and every other window
 * follows through the storage that they share. Stands once in every page.
 */
export function DarkModeOverlay() {
  const [isDark, setIsDark] = useState(readDarkMode);

  useLayoutEffect(() => {
    document.documentElement.classList.toggle('dark-mode', isDark);
  }, [isDark]);

  useEffect(() => {
    const follow = () => setIsDark(readDarkMode());
    const toggle = () => {
      localStorage.setItem(STORAGE_KEY, String(!readDarkMode()));
      follow();
    };
    window.addEventListener('toggle-dark-mode', toggle);
    window.addEventListener('storage', follow);
    return () => {
      window.removeEventListener('toggle-dark-mode', toggle);
      window.removeEventListener('storage', follow);
    };
  }, []);

  return <div id="dark-mode-overlay" className={isDark ? 'active' : undefined} hidden />;
}

function readDarkMode(): boolean {
  return localStorage.getItem(STORAGE_KEY) === 'true';
}
