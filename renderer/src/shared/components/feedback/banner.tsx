import type { ReactNode } from 'react';
import { Button } from '../controls/button.tsx';
import styles from './banner.module.css';

interface BannerProps {
  children: ReactNode;
  /** The name of the button that leads on. */
  action: string;
  onAction(): void;
}

/** Tells of something out of sight, and leads there. */
export function Banner({ children, action, onAction }: BannerProps) {
  return (
    <div role="status" className={styles.banner}>
      <p>{children}</p>
      <Button size="small" onClick={onAction}>
        {action}
      </Button>
    </div>
  );
}
