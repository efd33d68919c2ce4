import { useEffect, useRef } from 'react';

/** What Ctrl+W or Cmd+W can close on this page in place of the window; the last one is in front. */
const closers: (() => void)[] = [];

/** Returns what gives the keys back. */
export function takeCloseKeys(close: () => void): () => void {
  const closer = () => close();
  closers.push(closer);
  followClosers();
  return () => {
    closers.splice(closers.indexOf(closer), 1);
    followClosers();
  };
}

/** Takes the keys as long as there is something to close. */
export function useCloseKeys(close: (() => void) | undefined): void {
  const closeRef = useRef(close);
  useEffect(() => {
    closeRef.current = close;
  });
  const canClose = close !== undefined;
  useEffect(() => (canClose ? takeCloseKeys(() => closeRef.current?.()) : undefined), [canClose]);
}

let stopListening: (() => void) | undefined;

/** While there is something to close, the main process keeps the keys from the menu, which would close the window. */
function followClosers(): void {
  const { app } = window.torvan;
  const canClose = closers.length > 0;
  void app.setCloseActivePanelShortcutEnabled(canClose);
  if (canClose) stopListening ??= app.setListener('closeActivePanelShortcut', () => closers.at(-1)?.());
  else {
    stopListening?.();
    stopListening = undefined;
  }
}
