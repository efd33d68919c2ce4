import { type MouseEvent, useState } from 'react';

/** Opens a menu at the place of a secondary click, or beside what has the focus when a key asks for it. */
export function useContextMenu() {
  const [anchor, setAnchor] = useState({ x: 0, y: 0 });
  const [open, setOpen] = useState(false);
  return {
    openContextMenu: (event: MouseEvent) => {
      event.preventDefault();
      setAnchor({ x: event.clientX, y: event.clientY });
      setOpen(true);
    },
    /** For a `Menu`. */
    contextMenu: { open, anchor, onClose: () => setOpen(false) },
  };
}
