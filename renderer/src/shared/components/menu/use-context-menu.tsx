import { type MouseEvent, useState } from 'react';
import { Menu, type MenuItem } from './menu.tsx';

/** A menu at the place of a secondary click, or beside what has the focus when a key asks for it. */
export function useContextMenu(items: readonly MenuItem[]) {
  const [anchor, setAnchor] = useState({ x: 0, y: 0 });
  const [isOpen, setIsOpen] = useState(false);
  return {
    openContextMenu: (event: MouseEvent) => {
      event.preventDefault();
      setAnchor({ x: event.clientX, y: event.clientY });
      setIsOpen(true);
    },
    contextMenu: <Menu open={isOpen} anchor={anchor} items={items} onClose={() => setIsOpen(false)} />,
  };
}
