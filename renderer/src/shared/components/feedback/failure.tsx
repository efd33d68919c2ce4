import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '../controls/button.tsx';
import { AlertIcon } from '../icons/alert-icon.tsx';
import styles from './failure.module.css';

interface FailureProps {
  title: string;
  description?: string;
  onRetry(): void;
  /** The way on where it is another one than to try again. */
  action?: string;
  /** The next try is under way. */
  retrying?: boolean;
  /** Another way on, beside the first. */
  children?: ReactNode;
}

/** Stands in place of what could not be shown, and offers to try again. */
export function Failure({ title, description, onRetry, action, retrying, children }: FailureProps) {
  const { t } = useTranslation('common');
  return (
    <div role="alert" className={styles.failure}>
      <AlertIcon />
      <p className={styles.title}>{title}</p>
      {description && <p className={styles.description}>{description}</p>}
      <div className={styles.ways}>
        <Button onClick={onRetry} loading={retrying}>
          {action ?? t('retry')}
        </Button>
        {children}
      </div>
    </div>
  );
}
