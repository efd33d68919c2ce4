import { useSyncExternalStore } from 'react';

export function useIsInTerminal(): boolean {
  return useSyncExternalStore(watchFocus, () => document.activeElement?.closest('.xterm') != null);
}

function watchFocus(onChange: () => void): () => void {
  const listeners = new AbortController();
  for (const name of ['focusin', 'focusout'])
    document.addEventListener(name, onChange, { signal: listeners.signal });
  return () => listeners.abort();
}
