import { Ellipsis } from 'lucide-react';
import { useRef, useState } from 'react';
import { IconButton } from '../controls/icon-button.tsx';
import { Menu, type MenuItem } from './menu.tsx';

interface MoreMenuProps {
  label: string;
  items: readonly MenuItem[];
  className?: string;
  /** What opens it; by default a button of its own. */
  Trigger?: typeof IconButton;
  'data-ui'?: string;
}

/** Three dots, and behind them what can be done. */
export function MoreMenu({ label, items, Trigger = IconButton, ...button }: MoreMenuProps) {
  const buttonRef = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <Trigger
        {...button}
        ref={buttonRef}
        label={label}
        icon={<Ellipsis size={16} />}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      />
      {isOpen && (
        <Menu
          open
          onClose={() => setIsOpen(false)}
          items={items}
          anchor={buttonRef.current?.getBoundingClientRect() ?? { x: 0, y: 0 }}
          triggerRef={buttonRef}
          label={label}
        />
      )}
    </>
  );
}
