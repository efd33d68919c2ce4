import { X } from 'lucide-react';
import { Dialog as RadixDialog } from 'radix-ui';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '../controls/icon-button.tsx';
import styles from './dialog.module.css';
import { Modal } from './modal.tsx';

export interface DialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: ReactNode;
  /** Stands before the title, 20 px high. */
  icon?: ReactNode;
  /** Shown with its line breaks. */
  description?: ReactNode;
  /** Stands between the description and the buttons. */
  children?: ReactNode;
  /** The buttons, at the lower right. */
  footer?: ReactNode;
  /** Whether its user may leave it; off while work in it must not be interrupted. */
  dismissable?: boolean;
  /** Whether a click beside it closes it, too; off where something is typed that would be lost. */
  closeOnOutsideClick?: boolean;
  /** "never" where a button of the dialog says the same, "always" where it is the one way to leave. */
  closeIcon?: 'never' | 'always';
  className?: string;
}

/** A modal dialog, 512 px wide unless its class says otherwise. */
export function Dialog({
  open,
  onOpenChange,
  title,
  icon,
  description,
  children,
  footer,
  dismissable = true,
  closeOnOutsideClick,
  closeIcon,
  className = '',
}: DialogProps) {
  const { t } = useTranslation();
  const close = () => onOpenChange(false);
  return (
    <Modal
      {...{ open, onOpenChange, dismissable, closeOnOutsideClick, className }}
      described={Boolean(description)}
    >
      <div className={styles.heading}>
        <RadixDialog.Title className={styles.title}>
          {icon}
          {title}
        </RadixDialog.Title>
        {description && (
          <RadixDialog.Description className={styles.description}>{description}</RadixDialog.Description>
        )}
      </div>
      {children && <div className={styles.body}>{children}</div>}
      {footer && <div className={styles.footer}>{footer}</div>}
      {/* Last, so that the keyboard starts with what the dialog asks. */}
      {closeIcon !== 'never' && (
        <IconButton
          label={t('close')}
          icon={<X size={16} />}
          className={styles.close}
          disabled={!dismissable && closeIcon !== 'always'}
          onClick={close}
        />
      )}
    </Modal>
  );
}
