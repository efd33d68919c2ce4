import type { LucideIcon } from 'lucide-react';
import styles from './sidebar.module.css';

const MOST_IN_BADGE = 99;

interface SidebarNavItemProps {
  name: string;
  icon: LucideIcon;
  isSelected: boolean;
  onClick: () => void;
  badge?: number;
  dataUi: string;
}

export function SidebarNavItem({
  name,
  icon: Icon,
  isSelected,
  onClick,
  badge = 0,
  dataUi,
}: SidebarNavItemProps) {
  return (
    <button
      type="button"
      className={styles.item}
      aria-pressed={isSelected}
      data-ui={dataUi}
      // A press on it opens and closes the panel beside it; that must not count as one outside the panel, too.
      data-ignore-outside-click=""
      onClick={onClick}
    >
      <Icon size={16} aria-hidden="true" />
      {name}
      {badge > 0 && (
        <span data-ui="sidebar-nav-item.badge" className={styles.badge}>
          {badge > MOST_IN_BADGE ? `${MOST_IN_BADGE}+` : badge}
        </span>
      )}
    </button>
  );
}
