import { useEffect } from 'react';
import { hasFile } from '#renderer/features/project/file-tree-drag.ts';

/** A file that is let go outside every drop target must not take the page's place. */
export function FileDropGuard() {
  useEffect(() => {
    const listeners = new AbortController();
    const refuse = (event: DragEvent) => {
      if (event.dataTransfer && hasFile(event.dataTransfer)) event.preventDefault();
    };
    document.addEventListener('dragover', refuse, { signal: listeners.signal });
    document.addEventListener('drop', refuse, { signal: listeners.signal });
    return () => listeners.abort();
  }, []);
  return null;
}
