import { useTranslation } from 'react-i18next';
import { Button, type ButtonProps } from '../controls/button.tsx';
import { Dialog, type DialogProps } from './dialog.tsx';

export interface ConfirmDialogProps extends Omit<DialogProps, 'footer' | 'dismissable'> {
  cancelButtonText?: string;
  confirmButtonText: string;
  /** "danger" for what cannot be undone. */
  confirmButtonVariant?: ButtonProps['variant'];
  confirmButtonDisabled?: boolean;
  confirmButtonLoading?: boolean;
  confirmButtonClassName?: string;
  /** The caller closes it, for instance once its work has succeeded. */
  keepOpenOnConfirm?: boolean;
  onConfirm?: () => void;
  /** Every way out but the confirm button. */
  onCancel?: () => void;
}

export function ConfirmDialog({
  open,
  onOpenChange,
  cancelButtonText,
  confirmButtonText,
  confirmButtonVariant = 'primary',
  confirmButtonDisabled,
  confirmButtonLoading,
  confirmButtonClassName,
  keepOpenOnConfirm = false,
  onConfirm,
  onCancel,
  ...frame
}: ConfirmDialogProps) {
  const { t } = useTranslation();
  const cancel = () => {
    onCancel?.();
    onOpenChange(false);
  };
  const confirm = () => {
    onConfirm?.();
    if (!keepOpenOnConfirm) onOpenChange(false);
  };
  return (
    <Dialog
      {...frame}
      open={open}
      onOpenChange={cancel}
      footer={
        <>
          <Button onClick={cancel}>{cancelButtonText ?? t('cancel')}</Button>
          <Button
            variant={confirmButtonVariant}
            disabled={confirmButtonDisabled}
            loading={confirmButtonLoading}
            className={confirmButtonClassName}
            onClick={confirm}
          >
            {confirmButtonText}
          </Button>
        </>
      }
    />
  );
}
