/*
 * Wraps the shared dialog into an alert with a single wide button. The caller owns the open state
 * and hears of each closing through onOpenChange.
 */
import type { ReactNode } from 'react';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { Dialog } from '#renderer/shared/components/dialogs/dialog.tsx';
import styles from './alert-dialog.module.css';

interface AlertDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  icon: ReactNode;
  title: ReactNode;
  description?: ReactNode;
  actionText: string;
  onAction?: () => void;
}

/** Says something that must be read, and offers one way on. */
export function AlertDialog({ onOpenChange, actionText, onAction, ...frame }: AlertDialogProps) {
  // The action runs first, then the dialog asks to be closed. Closings that the dialog itself
  // reports go straight to onOpenChange, without onAction.
  const act = () => {
    onAction?.();
    onOpenChange(false);
  };
  return (
    <Dialog
      {...frame}
      onOpenChange={onOpenChange}
      className={styles.alert}
      footer={
        <Button wide onClick={act}>
          {actionText}
        </Button>
      }
    />
  );
}
