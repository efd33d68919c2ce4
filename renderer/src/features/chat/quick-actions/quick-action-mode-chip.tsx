import { useAtomValue } from 'jotai';
import { X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { selectedQuickActionAtom } from './quick-action.ts';
import styles from './quick-action-grid.module.css';
import { clearQuickAction } from './select-quick-action.ts';

/** The selected quick action, with a button to clear it. */
export function QuickActionModeChip() {
  const { t } = useTranslation('chat');
  const action = useAtomValue(selectedQuickActionAtom);
  if (!action) return null;
  return (
    <button
      type="button"
      className={styles.chip}
      aria-label={t('quickActionTemplate.clearMode', { action: action.title })}
      onClick={clearQuickAction}
    >
      <span>{action.title}</span>
      <X size={12} strokeWidth={2} aria-hidden="true" />
    </button>
  );
}
