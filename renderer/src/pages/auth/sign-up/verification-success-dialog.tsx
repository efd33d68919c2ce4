import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { Dialog } from '#renderer/shared/components/dialogs/dialog.tsx';
import { CheckIcon } from '#renderer/shared/components/icons/check-icon.tsx';
import styles from './verification-success-dialog.module.css';

interface VerificationSuccessDialogProps {
  open: boolean;
  onClose: () => void;
}

export function VerificationSuccessDialog({ open, onClose }: VerificationSuccessDialogProps) {
  const { t } = useTranslation('auth');
  return (
    <Dialog
      open={open}
      onOpenChange={onClose}
      icon={<CheckIcon size={20} />}
      title={t('verificationSuccess')}
      description={t('verificationSuccessDescription')}
      className={styles.dialog}
      footer={
        <Button variant="primary" onClick={onClose}>
          {t('goToLogin')}
        </Button>
      }
    />
  );
}
