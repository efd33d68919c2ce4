/*
 * Renders a decorative icon, hidden from screen readers, above a heading and a description, and
 * passes a given data-ui on to the outer element.
 */
import type { LucideIcon } from 'lucide-react';
import styles from './scheduled-empty-state.module.css';

interface ScheduledEmptyStateProps {
  icon: LucideIcon;
  title: string;
  description: string;
  'data-ui'?: string;
}

export function ScheduledEmptyState({ icon: Icon, title, description, ...rest }: ScheduledEmptyStateProps) {
  return (
    <div {...rest} className={styles.empty}>
      <Icon size={20} strokeWidth={1.5} aria-hidden="true" />
      <h2>{title}</h2>
      <p>{description}</p>
    </div>
  );
}
