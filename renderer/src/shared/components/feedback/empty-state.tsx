import type { LucideIcon } from 'lucide-react';
import styles from './empty-state.module.css';

interface EmptyStateProps {
  icon: LucideIcon;
  title: string;
  description: string;
  'data-ui'?: string;
}

/** Stands where nothing is yet, and says how something comes there. */
export function EmptyState({ icon: Icon, title, description, ...rest }: EmptyStateProps) {
  return (
    <div {...rest} className={styles.empty}>
      <Icon size={20} strokeWidth={1.5} aria-hidden="true" />
      <h2>{title}</h2>
      <p>{description}</p>
    </div>
  );
}
