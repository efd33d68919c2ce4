import { MailOpen } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { Dialog } from '#renderer/shared/components/dialogs/dialog.tsx';
import styles from './verification-link-dialog.module.css';

interface VerificationLinkDialogProps {
  open: boolean;
  onClose: () => void;
}

/** Any website can open this link, so it proves nothing; whether the address is verified shows at the next sign-in. */
export function VerificationLinkDialog({ open, onClose }: VerificationLinkDialogProps) {
  const { t } = useTranslation('auth');
  return (
    <Dialog
      open={open}
      onOpenChange={onClose}
      icon={<MailOpen size={20} />}
      title={t('verificationLinkOpened')}
      description={t('verificationLinkOpenedDescription')}
      className={styles.dialog}
      footer={
        <Button variant="primary" onClick={onClose}>
          {t('goToLogin')}
        </Button>
      }
    />
  );
}
