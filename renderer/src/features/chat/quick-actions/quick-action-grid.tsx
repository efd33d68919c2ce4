import { useAtomValue } from 'jotai';
import { type QuickAction, selectedQuickActionAtom } from './quick-action.ts';
import styles from './quick-action-grid.module.css';
import { QuickActionIcon } from './quick-action-icon.tsx';
import { selectQuickAction } from './select-quick-action.ts';
import { useQuickActions } from './use-quick-actions.ts';

interface QuickActionGridProps {
  layout?: 'home' | 'chat';
  /** Called when an action was chosen that was not selected before. */
  onSelect?(): void;
}

/** The quick actions, with which users can begin a question. */
export function QuickActionGrid({ layout = 'home', onSelect }: QuickActionGridProps) {
  const actions = useQuickActions();
  const selected = useAtomValue(selectedQuickActionAtom);
  if (actions.length === 0) return null;
  return (
    <div className={`${styles.grid} ${styles[layout]}`}>
      {actions.map((action) => (
        <QuickActionCard
          key={action.id}
          action={action}
          selected={action.id === selected?.id}
          onClick={() => selectQuickAction(action) && onSelect?.()}
        />
      ))}
    </div>
  );
}

interface QuickActionCardProps {
  action: QuickAction;
  selected: boolean;
  onClick(): void;
}

function QuickActionCard({ action: { icon, title, description }, selected, onClick }: QuickActionCardProps) {
  return (
    <button type="button" aria-pressed={selected} className={styles.card} onClick={onClick}>
      <QuickActionIcon markup={icon} />
      <strong>{title}</strong>
      <small>{description}</small>
    </button>
  );
}
